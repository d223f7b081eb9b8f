import type { Page } from 'playwright-core'
import { textsOf } from '../../support/pdf-text'

/** The texts of each page of the document whose window opens when it is asked for. */
export async function readPrinted(page: Page, ask: () => Promise<unknown>) {
  const opened = page.waitForEvent('popup')
  await ask()
  const shown = await opened
  await shown.waitForURL('blob:**')
  const bytes = await page.evaluate(
    async (url) => [...new Uint8Array(await (await fetch(url)).arrayBuffer())],
    shown.url(),
  )
  await shown.close()
  return textsOf(Uint8Array.from(bytes))
}

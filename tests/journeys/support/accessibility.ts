import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type axe from 'axe-core'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'

declare global {
  interface Window {
    axe: typeof axe
  }
}

/** The rows of a long table are alike. */
const REPEATED = 'tbody > tr:nth-child(n + 20)'

const script = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

/** Waits until the page has taken up its colours: on the way there, text is hard to read. */
async function settle() {
  for (let still = 0; still < 5; still = document.getAnimations().length ? 0 : still + 1) {
    await new Promise(requestAnimationFrame)
  }
}

/** Checks what the page shows now, by day and by night: it can be read, reached and understood without seeing it. */
export async function expectAccessible(page: Page) {
  await page.evaluate(script)
  for (const colorScheme of ['light', 'dark'] as const) {
    await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' })
    await page.evaluate(settle)
    const { violations } = await page.evaluate(
      // Who speaks to the computer says what he reads on a button.
      (exclude) => window.axe.run({ exclude }, { rules: { 'label-content-name-mismatch': { enabled: true } } }),
      REPEATED,
    )
    const problems = violations.flatMap(({ help, nodes }) => nodes.map(({ html }) => `${help}: ${html}`))
    expect(problems, `${page.url()} in ${colorScheme}`).toEqual([])
  }
}

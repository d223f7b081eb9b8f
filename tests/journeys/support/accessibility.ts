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

/** The rows of a long table are alike; some tables have them in parts. */
const REPEATED = 'tbody:nth-of-type(n + 3), tbody > tr:nth-child(n + 20)'

const script = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

/** Waits until the page has taken up its colours: on the way there, text is hard to read. */
async function settle() {
  const isMoving = () => document.getAnimations().some(({ playState }) => playState === 'running')
  for (let still = 0; still < 5; still = isMoving() ? 0 : still + 1) await new Promise(requestAnimationFrame)
}

/** One line for each element in which something is wrong. */
async function findProblems(exclude: string) {
  const { violations } = await window.axe.run(
    { exclude },
    // Who speaks to the computer says what he reads on a button.
    { rules: { 'label-content-name-mismatch': { enabled: true } }, resultTypes: ['violations'] },
  )
  return violations.flatMap(({ help, nodes }) => nodes.map(({ html }) => `${help}: ${html}`))
}

/** Takes most rows out of long tables: the checks look at each element, even where they are told to leave it out. */
export const shortenTables = (page: Page) =>
  page.evaluate((rows) => {
    for (const row of document.querySelectorAll(rows)) row.remove()
  }, REPEATED)

/** Checks what the page shows now, by day and by night: it can be read, reached and understood without seeing it. */
export async function expectAccessible(page: Page) {
  await page.evaluate(script)
  for (const colorScheme of ['light', 'dark'] as const) {
    await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' })
    await page.evaluate(settle)
    expect(await page.evaluate(findProblems, REPEATED), `${page.url()} in ${colorScheme}`).toEqual([])
  }
}

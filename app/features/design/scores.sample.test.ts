/*
 * Runs the score sample in a real browser page and checks that fast input fills the cells in
 * order. The script given to usePage mounts the sample the way its screen would, with render
 * before bind. One test types on a keyboard with a slowed processor, the other taps the keypad
 * with overlapping touches on a phone-sized viewport. Both compare the first cells of the document
 * with the values sent.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { usePage } from '../../../tests/support/page'

const { openPage } = usePage(`
  import { createI18n } from '/core/i18n/i18n.ts'
  import { createScoreEntry } from '/core/ui/scores/entry.ts'
  import * as sample from '/features/design/scores.sample.ts'
  const i18n = createI18n()
  await i18n.setLocale('fr')
  await i18n.loadAll()
  const vm = { i18n, entry: createScoreEntry() }
  document.body.innerHTML = '<main class="mw-page mw-page--full"></main>'
  const main = document.body.firstChild
  main.innerHTML = sample.render(vm)
  sample.bind(main, vm)`)

/** The first values, in the order of typing. */
const entered = (page: Page, count: number) =>
  page.evaluate(
    (count) => [...document.querySelectorAll('.mw-score')].slice(0, count).map(({ textContent }) => textContent),
    count,
  )

test('no key is lost while saves come back and cells are drawn on a slow computer', async () => {
  const page = await openPage()
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  // Steps of 5 modulo 7 visit all seven values: X, 1, 1, 10, 7, M, 9, then again. Joined, they are
  // typed as X11107M9, so the entry has to tell 1, 1, 10 apart from single keys. Ninety values
  // fill 15 rows of six.
  const values = Array.from({ length: 90 }, (_, arrow) => ['X', '10', '9', '1', 'M', '1', '7'][(arrow * 5) % 7]!)
  for (const key of values.join('')) await page.keyboard.press(key)
  expect(await entered(page, 90)).toEqual(values)
})

test('fingers type faster than they leave the keys, and see what they fill', async () => {
  const page = await openPage({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true })
  const session = await page.context().newCDPSession(page)
  const values = Array.from({ length: 50 }, (_, arrow) => ['X', '10', '9', 'M', '4'][arrow % 5]!)
  const keys = new Map<string, { x: number; y: number }>()
  for (const value of new Set(values)) {
    // Positions are measured once, before any touch, so the keypad has to stay in place
    // throughout.
    const { x, y, width, height } = (await page.locator(`[data-score-key="${value}"]`).boundingBox())!
    expect(height).toBeGreaterThanOrEqual(48)
    keys.set(value, { x: x + width / 2, y: y + height / 2 })
  }
  // Each finger comes down before the others have left, which makes no clicks.
  for (let first = 0; first < values.length; first += 10) {
    // Ten fingers on five keys put two on the same spot; their ids, 0 to 9, keep them distinct.
    const fingers = values.slice(first, first + 10).map((value, id) => ({ ...keys.get(value)!, id }))
    for (const { id } of fingers) {
      await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: fingers.slice(0, id + 1) })
    }
    // An empty list of touch points lifts all fingers at once.
    await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  }
  expect(await entered(page, 50)).toEqual(values)

  const cell = (await page.locator('.mw-score[aria-selected=true]').boundingBox())!
  const keypad = (await page.locator('.mw-keypad').boundingBox())!
  expect(cell.y).toBeGreaterThan(0)
  // The selected cell must end above the keypad, not behind it.
  expect(cell.y + cell.height).toBeLessThan(keypad.y)
  expect(keypad.y + keypad.height).toBeLessThanOrEqual(844)
})

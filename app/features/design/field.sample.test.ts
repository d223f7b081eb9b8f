/*
 * Tries the field sample in a real browser page with mouse, keyboard and touch. The script given
 * to usePage loads the English texts, draws the sample and binds it, and each test opens its own
 * page from it. Checks read a place's text, the status message or the scroll position of the
 * frame.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { usePage } from '../../../tests/support/page'

const { openPage } = usePage(`
  import { createI18n } from '/core/i18n/i18n.ts'
  import * as sample from '/features/design/field.sample.ts'
  const i18n = createI18n()
  await i18n.setLocale('en')
  await i18n.loadAll()
  document.body.innerHTML = '<main class="mw-page mw-page--full"></main>'
  const main = document.body.firstChild
  main.innerHTML = sample.render({ i18n })
  sample.bind(main, { i18n })`)

const at = (page: Page, place: string) => page.locator(`[data-place="${place}"]`)
/**
 * The status region must be a direct child of body; one inside the sample would not be found.
 */
const said = (page: Page) => page.locator('body > [role=status]').textContent()

/**
 * The result counts from the window's corner, so it goes stale once the frame scrolls. A place
 * that is not visible has no box, and the destructuring then fails.
 */
async function middleOf(page: Page, place: string) {
  const { x, y, width, height } = (await at(page, place).boundingBox())!
  return { x: x + width / 2, y: y + height / 2 }
}

test('a mouse drags an archer to a place, further than the window shows, and Escape takes the archer back', async () => {
  const page = await openPage({ viewport: { width: 1366, height: 768 } })
  const { mouse, keyboard } = page
  const [from, to] = [await middleOf(page, '1A'), await middleOf(page, '3C')]
  await mouse.move(from.x, from.y)
  await mouse.down()
  await mouse.move(to.x, to.y, { steps: 4 })
  // Releasing waits until the target place shows that the drag has reached it.
  await page.locator('[data-place="3C"].is-over').waitFor()
  await mouse.up()
  expect([await at(page, '1A').textContent(), await at(page, '3C').innerText()]).toEqual(['', 'BONNET Théo'])
  expect(await said(page)).toBe('BONNET Théo is now here: 3C.')
  // A drag is no choice.
  expect(await page.locator('[aria-pressed=true]').count()).toBe(0)

  await mouse.move(to.x, to.y)
  await mouse.down()
  // 1360 lies 6 pixels from the right edge of the 1366 wide window; holding the archer there has
  // to scroll the frame.
  await mouse.move(1360, 400, { steps: 4 })
  await page.waitForFunction(() => document.querySelector('.mw-frame')!.scrollLeft > 200)
  // Escape comes while the button is still down, so the release after it must not place the
  // archer.
  await keyboard.press('Escape')
  await mouse.up()
  expect([await at(page, '3C').innerText(), await page.locator('[aria-pressed=true]').count()]).toEqual([
    'BONNET Théo',
    0,
  ])
})

test('the keyboard enters the field once, walks through it, chooses and places', async () => {
  const page = await openPage()
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  await press('Tab', 'ArrowRight', 'ArrowDown', 'Enter')
  expect(await said(page)).toBe('DUMONT Léa is chosen. Choose its place, or press Escape.')
  await press('Escape', 'ArrowDown', 'Space', 'ArrowRight', 'Space')
  expect(await at(page, '3C').innerText()).toBe('ANDRE Jérôme')
  // A single step back leaves the field altogether, which shows that its places together take one
  // tab stop.
  await press('Shift+Tab')
  expect(await page.evaluate(() => document.activeElement === document.body)).toBe(true)
})

test('a finger taps an archer and then a place, drags by the grip, and scrolls everywhere else', async () => {
  const page = await openPage({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true })
  // Playwright's tap cannot drag, so swipes send touch events through the Chromium protocol.
  const session = await page.context().newCDPSession(page)
  async function swipe(from: { x: number; y: number }, to: { x: number; y: number }) {
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: { x: number; y: number }[]) =>
      session.send('Input.dispatchTouchEvent', { type, touchPoints })
    await touch('touchStart', [from])
    // Five moves, each a fifth of the way: from x 100 to 200 the finger passes 120, 140, 160, 180
    // and 200.
    for (const part of [0.2, 0.4, 0.6, 0.8, 1]) {
      await touch('touchMove', [{ x: from.x + part * (to.x - from.x), y: from.y + part * (to.y - from.y) }])
    }
    // The protocol wants an empty list of points when the last finger lifts.
    await touch('touchEnd', [])
  }
  await at(page, '1A').tap()
  await at(page, '1D').tap()
  expect(await at(page, '1D').innerText()).toBe('BONNET Théo')

  // Measured only after the archer has moved, since the grip moves along.
  const grip = (await at(page, '1D').locator('.mw-grip').boundingBox())!
  await swipe({ x: grip.x + 20, y: grip.y + 20 }, await middleOf(page, '1B'))
  expect(await at(page, '1B').innerText()).toBe('BONNET Théo')

  const start = await middleOf(page, '1B')
  // This swipe starts in the middle of the place and not on the grip, so it must scroll the frame
  // and leave the archer in 1B.
  await swipe(start, { x: start.x - 120, y: start.y })
  expect(await at(page, '1B').innerText()).toBe('BONNET Théo')
  expect(await page.evaluate(() => document.querySelector('.mw-frame')!.scrollLeft)).toBeGreaterThan(50)
})

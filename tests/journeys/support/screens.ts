import type { Locator, Page } from 'playwright-core'

/** Goes to a screen by its address. What is left of the one before is gone once the heading has changed. */
export async function openScreen(page: Page, address: string, heading: string) {
  await page.evaluate((hash) => {
    location.hash = hash
  }, `#${address}`)
  await page.getByRole('heading', { level: 1, name: heading }).waitFor()
}

/** What a press has brought up is read before the next one: so soon, that counts as the second half of the first. */
export const read = (page: Page) => page.waitForTimeout(750)

/** A dialog takes the focus with its first frame. A key that comes before is lost. */
export const whenFocused = (dialog: Locator) => dialog.and(dialog.page().locator(':focus-within')).waitFor()

/** Presses a button once more, or what has come up in its place, as a person does. */
export async function pressAgain(control: Locator, key?: string) {
  await control.waitFor()
  await read(control.page())
  await (key ? control.press(key) : control.click())
}

/** Presses Enter once more, as a hand does that means it: sooner, that counts as one press with the last. */
export async function enterAgain(page: Page) {
  await page.waitForTimeout(150)
  await page.keyboard.press('Enter')
}

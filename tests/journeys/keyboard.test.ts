/*
 * Walks through the onboarding and then the search for a screen without a single click, so each
 * step relies on the page putting the focus in the right place.
 */
import { describe, expect, test } from 'vitest'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { read } from './support/screens'

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage } = useEdition(edition, { onboarding: true })

  test('is made ready by keyboard alone, and opens the screen that is looked for', async () => {
    const page = await openPage()
    // Keys go to whatever has the focus, so being visible is not enough: the element has to match
    // :focus before the next press.
    const onFocus = (selector: string) => page.locator(`.onboarding ${selector}:focus`).waitFor()
    await onFocus('.mw-btn--primary')
    await page.keyboard.press('Enter')
    await onFocus('[name=organizerCode]')
    await page.keyboard.type('1175001')
    await page.keyboard.press('Enter')
    await page.getByRole('radio').first().waitFor()
    await expectAccessible(page)
    await read(page)
    await page.keyboard.press('Enter')
    // The step has to be gone first, or the next Enter could still land on it.
    await page.getByRole('radio').first().waitFor({ state: 'detached' })
    await read(page)
    await page.keyboard.press('Enter')
    await page.locator('.onboarding').waitFor({ state: 'detached' })

    await page.keyboard.press('Control+k')
    // A part of the name is enough for Enter to open the screen.
    await page.keyboard.type('desi')
    await expectAccessible(page)
    await page.keyboard.press('Enter')
    await page.getByRole('heading', { level: 1, name: 'design' }).waitFor()
    expect(new URL(page.url()).hash).toBe('#/design')
  })
})

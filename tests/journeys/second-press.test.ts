/*
 * Presses buttons, table rows and keys twice in quick succession, in each edition, and checks that
 * the second press does nothing to what the first one brought up. The data goes straight into the
 * database before any page opens. One desktop-sized page then walks through the results and the
 * registration desk, and a touch page repeats the results. The order counts: each step starts from
 * the place, dialog or focus that the step before has left.
 */
import type { Page } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createGreffeStore } from '../../app/core/engine/greffe/greffe.store'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { EDITIONS, useEdition } from './support/edition'
import { openScreen, read } from './support/screens'

const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  // `hasText` finds its text anywhere in the badge, whatever the case, so a longer place that
  // contains it would match as well.
  const onPad = (page: Page, place: string) => page.locator('[data-role=badge]', { hasText: place }).waitFor()
  // The pause sets the first Enter apart from whatever was pressed before. The two Enters then
  // follow each other without a wait, so that they can count as one.
  async function pressEnterTwice(page: Page) {
    await read(page)
    for (const _time of [1, 2]) await page.keyboard.press('Enter')
  }

  test('who presses everything twice has pressed it once', async () => {
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      const competition = createCompetition({ archers: 24, arrows: 36 })
      Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
      await insertCompetition(db, competition)
      const config = { documents: [], tariffs: [{ id: 'all', label: 'Adult', ranks: [1200] }] }
      await createGreffeStore(db).saveConfig(1, { config })
    })
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()

    await openScreen(page, '/results', 'Results')
    await page.getByRole('button', { name: 'Next' }).dblclick()
    await onPad(page, '1B')
    await page.locator('.results-target[data-archer]').nth(2).dblclick()
    await onPad(page, '4A')
    await pressEnterTwice(page)
    // Waiting before the look at the badge gives a wrong second step time to show. From 4A one
    // step leads to 4B; two would have gone past it by now.
    await read(page)
    await onPad(page, '4B')
    // Focus without a click leaves the opening to Enter. A second Enter that counted would land in
    // the new dialog, which must still be there after the pause.
    await page.getByRole('button', { name: 'IRM' }).focus()
    await pressEnterTwice(page)
    await read(page)
    await page.getByRole('dialog', { name: 'IRM' }).waitFor()

    await openScreen(page, '/greffe', 'Registration desk')
    await page.locator('[data-person]').first().click()
    await page.getByRole('button', { name: 'Welcome', exact: true }).dblclick()
    await page.getByRole('button', { name: 'Cancel the check-in' }).waitFor()
    await pressEnterTwice(page)
    // Matches only while the amount field itself has the focus, which is where a stray second
    // Enter would go.
    await page.getByLabel('Amount').and(page.locator(':focus')).waitFor()
    await read(page)
    expect(await page.locator('.greffe-figures').textContent()).toContain('€0.00')

    const phone = await openPage(PHONE)
    await phone.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(phone, '/results', 'Results')
    // The keypad comes up under the finger.
    const archer = phone.locator('[data-role=categories] [data-archer]').nth(6)
    // `boundingBox` and `tap` both count from the corner of the viewport, so the row has to be in
    // view before it is measured.
    await archer.scrollIntoViewIfNeeded()
    const { x, y } = (await archer.boundingBox())!
    // Taps go to a fixed point instead of the row, so the second one hits whatever lies there by
    // then.
    for (const _time of [1, 2]) await phone.touchscreen.tap(x + 100, y + 10)
    await phone.getByRole('dialog', { name: 'Score entry' }).waitFor()
    await read(phone)
    expect(await phone.locator('.mw-score.is-typed').count()).toBe(0)
  })
})

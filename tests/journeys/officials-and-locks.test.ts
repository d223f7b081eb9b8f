/*
 * Names a chairman of judges, then locks and unlocks the tournament data, with each control
 * reached by Tab and worked by keys. In between it checks that the lock shows on a rule and on the
 * list of officials, and that opening the phase again lifts it. The helper press() does most of
 * the moving, and its steps continue from wherever the focus was left.
 */
import type { Page } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { rowOf } from '../../app/core/db/rows'
import { LookUpEntries } from '../../app/core/db/schema/participants'
import { insertRow } from '../../app/core/db/statements'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { enterAgain, read, whenFocused } from './support/screens'

/**
 * An element without an aria-label has null there, so its text serves as the name. Trimming lets
 * press() compare from the first letter.
 */
const focused = (page: Page) =>
  page.evaluate(() => (document.activeElement!.ariaLabel ?? document.activeElement!.textContent).trim())

/**
 * Tabs until the focused name begins with the one wanted, then presses Enter. The focus is checked
 * before the first Tab, so a control that already has it is pressed at once. After 100 steps the
 * test fails, as the control cannot be reached by keyboard.
 */
async function press(page: Page, name: string) {
  await read(page)
  for (let steps = 0; steps < 100; steps++) {
    if ((await focused(page)).startsWith(name)) return page.keyboard.press('Enter')
    await page.keyboard.press('Tab')
  }
  throw new Error(`Tab does not reach ${name}`)
}

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('by keyboard alone, a chairman of judges is named, and the tournament data locked and opened', async () => {
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      const competition = createCompetition({ archers: 4 })
      Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
      await insertCompetition(db, competition)
      // The search in the dialog for officials has to find this person, so the row is stored
      // before the page opens.
      const person = { LueCode: '0398765B', LueFamilyName: 'DUPONT', LueName: 'Anne', LueIocCode: 'FRA', LueSex: 1 }
      await db.transaction([insertRow('LookUpEntries', rowOf(LookUpEntries, person))])
    })
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await page.evaluate(() => {
      location.hash = '#/tournament'
    })
    await page.getByText('No chairman of judges yet').waitFor()

    await press(page, 'Judges and field crew')
    await press(page, 'Add official')
    await page.getByRole('dialog').waitFor()
    await expectAccessible(page)
    await page.keyboard.press('Tab')
    await page.keyboard.insertText('dup ann')
    // Enter takes the option found for "dup ann", so it has to be on the screen first.
    await page.getByRole('option', { name: 'DUPONT Anne' }).waitFor()
    await page.keyboard.press('Enter')
    await enterAgain(page)
    await page.getByRole('dialog').waitFor({ state: 'detached' })
    const chairman = page.getByRole('listitem').filter({ hasText: 'Chairman of judges · 0398765B' })
    await chairman.waitFor()
    await expectAccessible(page)

    await press(page, 'Back to the tournament')
    await press(page, 'General information')
    await press(page, 'Tournament data: Open')
    await page.getByRole('dialog').waitFor()
    await press(page, 'Lock')
    await page.getByText('This phase is locked').waitFor()
    await expectAccessible(page)
    await press(page, 'Back to the tournament')
    await press(page, 'Rules')
    await press(page, 'Arc classique')
    const rule = page.getByRole('dialog', { name: 'Arc classique' })
    await rule.getByText('This phase is locked').waitFor()
    // A locked rule can still be opened and read, but not saved.
    expect(await rule.getByRole('button', { name: 'Save' }).isDisabled()).toBe(true)
    await whenFocused(rule)
    await page.keyboard.press('Escape')
    await press(page, 'Back to the tournament')
    await press(page, 'Judges and field crew')
    const add = page.getByRole('button', { name: 'Add official' })
    // The lock stops additions, while the chairman named before stays listed.
    expect([await add.isDisabled(), await chairman.isVisible()]).toEqual([true, true])

    // The same control was called "Tournament data: Open" before, so finding it under this name
    // also proves the change.
    await press(page, 'Tournament data: Locked')
    await page.getByRole('dialog').waitFor()
    await press(page, 'Unlock')
    // isEnabled() looks once without retrying, so the notice has to be gone first.
    await page.getByText('This phase is locked').waitFor({ state: 'hidden' })
    expect(await add.isEnabled()).toBe(true)
  })
})

/*
 * Takes a registration desk through its work, once for each edition: one archer is found in the
 * look-up table, one is typed in by hand, one is scanned, and at the end comes an Enter too many.
 * The steps build on each other, as the archers and places of earlier ones remain. Now and then
 * the test writes to the database behind the page, as a colleague would, and the page has to cope.
 * Keys go to whatever has the focus, so the test waits for the right field before it types.
 */
import type { Locator } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { rowOf } from '../../app/core/db/rows'
import { LookUpEntries } from '../../app/core/db/schema/participants'
import { insertRow, updateRows } from '../../app/core/db/statements'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { lendHand } from './support/hand'
import { openScreen, pressAgain } from './support/screens'

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('by keyboard alone, an archer is found, registered and placed; a refusal leaves what was typed', async () => {
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      const competition = createCompetition({ archers: 6, arrows: 0 })
      Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
      await insertCompetition(db, competition)
      const person = { LueCode: '0398765B', LueFamilyName: 'DUPONT', LueName: 'Anne', LueIocCode: 'FRA', LueSex: 1 }
      await db.transaction([insertRow('LookUpEntries', rowOf(LookUpEntries, person))])
    })
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/registrations?action=add', 'Registrations')
    await page.getByRole('row', { name: 'Archer' }).waitFor()
    // This puts in the text without key events. The beginnings of both names are enough to find
    // DUPONT Anne.
    await page.keyboard.insertText('dup ann')
    await page.getByRole('option', { name: 'DUPONT Anne' }).waitFor()
    await page.keyboard.press('Enter')

    const press = (control: Locator) => pressAgain(control, 'Enter')
    const dialog = page.getByRole('dialog', { name: 'DUPONT Anne' })
    const target = dialog.getByLabel('Target number')
    await dialog.locator('[name=target]:focus').waitFor()
    // Two of the four places are taken.
    await page.keyboard.insertText('2')
    // Six archers fill target 1 and the places A and B of target 2, so C is the first one free.
    await dialog.getByRole('button', { name: 'C', pressed: true }).waitFor()
    // Somebody else is quicker.
    await withDatabase((db) =>
      db.execute("UPDATE Qualifications SET QuTarget = 2, QuLetter = 'C', QuTargetNo = '10002C' WHERE QuId = 10001"),
    )
    // The page still has C chosen, but archer 10001 now holds it in the database, so this Enter is
    // refused.
    await press(target)
    await dialog.getByText('Another archer has taken this place.').waitFor()
    await expectAccessible(page)
    expect(await target.inputValue()).toBe('2')
    // Names match by substring unless exact is set, and many contain a D.
    await press(dialog.getByRole('button', { name: 'D', exact: true }))
    await press(dialog.getByRole('button', { name: /^Register / }))
    await dialog.getByText('· 2D').waitFor()
    await dialog.getByLabel('Status').selectOption('Withdrawn')
    await press(dialog.locator('summary', { hasText: 'More details' }))
    const mail = dialog.getByLabel('E-mail')
    await mail.fill('anne@example.org')
    // The address is not saved yet, so Escape brings a question instead of closing the dialog.
    await page.keyboard.press('Escape')
    await press(page.getByRole('button', { name: 'Go on typing' }))
    await press(mail)
    await page.getByText('Details saved.').waitFor()
    await expectAccessible(page)

    // Another category counts once it is saved, and nobody goes on without a word.
    await dialog.getByLabel('Division').selectOption('Arc à poulies')
    await page.keyboard.press('Escape')
    await page.getByRole('button', { name: 'Close without saving' }).click()
    // Status and place were saved earlier and survive the closing; the change of division is what
    // was given up.
    await page.getByRole('row', { name: 'DUPONT Anne Withdrawn 2D' }).waitFor()
    await page.getByPlaceholder('Filter registered archers').fill('2d')
    // One row has the place 2D. The count is polled because the list may follow the filter with a
    // delay.
    await expect.poll(() => page.getByRole('rowheader').count()).toBe(1)
    await page.getByPlaceholder('Filter registered archers').fill('')

    // Somebody without a licence comes to the desk.
    await page.locator('[name=archer]').fill('leroy zoé')
    await page.getByRole('option', { name: 'New archer: leroy zoé' }).click()
    const person = page.getByRole('dialog', { name: 'New archer' })
    await person.getByLabel('Gender').selectOption('Woman')
    await expectAccessible(page)
    await person.getByRole('button', { name: 'Go on' }).click()
    const card = page.getByRole('dialog', { name: 'LEROY Zoé' })
    await card.getByRole('button', { name: /^Register / }).click()
    await card.getByText('Registered').first().waitFor()
    await page.keyboard.press('Escape')
    await page.getByRole('row', { name: 'LEROY Zoé' }).waitFor()

    // Whoever is called by his licence is registered as soon as his card is there. The reader does not wait for an answer.
    await withDatabase((db) => {
      const person = { LueCode: '0398766C', LueFamilyName: 'MARTIN', LueName: 'Zoé', LueIocCode: 'FRA', LueSex: 1 }
      return db.transaction([insertRow('LookUpEntries', rowOf(LookUpEntries, person))])
    })
    const hand = await lendHand(page)
    await hand.scan('0398766C')
    const called = page.getByRole('dialog', { name: 'MARTIN Zoé' })
    await called.locator('[name=target]:focus').waitFor()
    // The next one is read too early, and is no target.
    await hand.scan('0012345A')
    // The second licence lands in the target field, which has the focus, and is refused there.
    await called.getByRole('alert').filter({ hasText: 'target' }).waitFor()
    // The refused licence has to leave the field before Enter confirms what stands in it.
    await called.locator('[name=target]:focus').fill('')
    await hand.enter()
    await called.getByText('Registered').first().waitFor()
    await page.keyboard.press('Escape')
    await called.waitFor({ state: 'detached' })

    // One Enter too many registers nobody in another session.
    await withDatabase((db) =>
      db.transaction([
        insertRow('Session', { ...createCompetition({ archers: 6, arrows: 0 }).Session[0]!, SesOrder: 2 }),
        updateRows('Qualifications', { QuSession: 2 }, { QuSession: 1 }),
      ]),
    )
    // The page learns of the second session by loading anew. The locator for the card still works,
    // as it is looked up afresh at each use.
    await page.reload()
    await page.locator('[name=archer]').fill('leroy')
    await page.getByRole('option', { name: 'LEROY Zoé' }).waitFor()
    await page.keyboard.press('Enter')
    // This focus means that the card is open at session 2, where the next Enter is the one too
    // many.
    await card.locator('[data-session="2"] [name=target]:focus').waitFor()
    await page.keyboard.press('Enter')
    await page.keyboard.press('Escape')
    await card.waitFor({ state: 'detached' })
    // A second registration would have added another row with this name.
    expect(await page.getByRole('rowheader', { name: 'LEROY Zoé' }).count()).toBe(1)
  })
})

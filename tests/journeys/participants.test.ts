/*
 * Drives the participant tools in a browser, once per edition, and checks the outcome in the
 * database as well as on the screen. The competition is prepared so that one archer holds two
 * entries, both counting for the finals. The steps build on each other: a bulk move shifts the
 * second session, the checks then take the surplus entry out of the finals, and a club is renamed
 * last.
 */
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { openScreen, pressAgain } from './support/screens'

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('many are changed at once after a preview, wrong finals are corrected, and a club is renamed', async () => {
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      // Entry ids start at 10001, so index 120 is entry 10121. The first 120 archers fill session
      // 1 and the other ten form session 2, hence the 10 in the dialog's title.
      const competition = createCompetition({ archers: 130, arrows: 0 })
      Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
      // The first archer shoots again in the second session, and both count for the finals.
      const { EnCode, EnFirstName, EnName, EnDivision, EnClass, EnAgeClass } = competition.Entries[0]!
      Object.assign(competition.Entries[120]!, { EnCode, EnFirstName, EnName, EnDivision, EnClass, EnAgeClass })
      // These ten get a hit on record, which is why the move has to be confirmed a second time
      // further down.
      for (const archer of competition.Qualifications.slice(120)) Object.assign(archer, { QuScore: 9, QuHits: 1 })
      await insertCompetition(db, competition)
    })
    const placesOf = async (entry: number) => {
      let found: unknown[] = []
      await withDatabase(async (db) => {
        found = await db.query(
          'SELECT QuSession, QuTarget, EnIndFEvent FROM Qualifications JOIN Entries ON EnId = QuId WHERE QuId = ?',
          [entry],
        )
      })
      return found
    }
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/participants', 'Participant tools')
    await expectAccessible(page)
    await page.getByLabel('All sessions').selectOption('Session 2')
    await page.getByLabel('Select all that are shown').check()
    await page.getByRole('button', { name: 'Change…' }).click()

    const dialog = page.getByRole('dialog', { name: 'Change archers (10)' })
    await dialog.getByLabel('What to do').selectOption('Shift by some targets')
    const offset = dialog.getByLabel('By how many targets')
    await offset.pressSequentially('40')
    // Target 1 shifted by 40 gives 41A, which the session does not have, and the preview has to
    // say so before anything is applied.
    await dialog.getByText('Some places do not exist in their session (41A').waitFor()
    await offset.fill('5')
    await dialog.getByText('Archers who will change: 10 of 10').waitFor()
    // With an offset of 5 the same place becomes 1 + 5 = 6A, and none of the ten falls outside the
    // session.
    await dialog.getByRole('cell', { name: 'Session 2 · 6A' }).waitFor()
    await expectAccessible(page)
    await dialog.getByRole('button', { name: 'Apply' }).click()
    // Nobody who has shot loses his place by one click.
    await page.getByText('Number of archers: 10').waitFor()
    await pressAgain(page.getByRole('button', { name: 'Change anyway' }))
    await page.getByText('Archers changed: 10').waitFor()
    // The move changes the target alone: the entry still counts for the finals, which the
    // correction below depends on.
    expect(await placesOf(10_121)).toEqual([{ QuSession: 2, QuTarget: 6, EnIndFEvent: 1 }])
    // The same person's entry in session 1 was not selected, so it keeps target 1.
    expect(await placesOf(10_001)).toEqual([{ QuSession: 1, QuTarget: 1, EnIndFEvent: 1 }])

    await page.getByRole('tab', { name: 'Checks' }).click()
    await page.getByText('The licence base is empty').waitFor()
    await expectAccessible(page)
    await page.getByRole('button', { name: 'Correct all (1)' }).click()
    await page.getByText('The individual finals are corrected.').waitFor()
    // Of the two entries the one in session 2 gives up the finals, and its new target survives the
    // correction.
    expect(await placesOf(10_121)).toEqual([{ QuSession: 2, QuTarget: 6, EnIndFEvent: 0 }])

    await page.getByRole('tab', { name: 'Clubs' }).click()
    await page.getByRole('rowheader', { name: 'Arc Club' }).first().click()
    await expectAccessible(page)
    await page.getByRole('dialog').getByLabel('Name', { exact: true }).fill('Arc du Lac')
    await page.keyboard.press('Enter')
    await page.getByRole('rowheader', { name: 'Arc du Lac' }).waitFor()
  })
})

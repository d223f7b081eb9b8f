/*
 * Composes, renames and deletes a team of archers from two clubs, once for each edition. The
 * competition goes straight into the database, the rest happens in the page, and the database is
 * used again midway to play a colleague whose change collides with an open dialog. The steps build
 * on each other, from one team that is created to the same one deleted.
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

  test('a team of two clubs is composed, with its checks beside it, and deleted', async () => {
    await withDatabase(async (db) => {
      // The texts looked for below are English.
      await createSettingsStore(db).setSetting('locale', 'en')
      const competition = createCompetition({ archers: 48, individualEvents: 4, teamEvents: 2 })
      // Dated today, so that the competition opens by itself; the journey waits for its heading
      // without choosing one.
      Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
      await insertCompetition(db, competition)
    })
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/teams', 'Teams')
    await page.getByRole('button', { name: 'Create a team' }).click()

    const dialog = page.getByRole('dialog', { name: 'New team' })
    await dialog.getByRole('textbox', { name: 'Team name' }).pressSequentially('Two Clubs')
    await dialog.getByText('Choose the archers of the team.').waitFor()
    const archers = dialog.getByRole('checkbox')
    // Three archers complete the team, which turns the request to choose into the approval below.
    for (const index of [0, 1, 2]) await archers.nth(index).check()
    await dialog.getByText('Composition in line with the event.').waitFor()
    await expectAccessible(page)
    await dialog.getByRole('button', { name: 'Create the team' }).click()

    // TWOC comes from 'Two Clubs'. It stays when the team is renamed, so this locator still finds
    // the card afterwards.
    const team = page.getByRole('article').filter({ hasText: 'Named team · TWOC' })
    await team.getByText('Complete', { exact: true }).waitFor()
    await expectAccessible(page)

    // A colleague changes an archer while the team is being renamed.
    await team.getByRole('button', { name: 'Edit' }).click()
    const edited = page.getByRole('dialog', { name: 'Edit the team' })
    await edited.getByRole('textbox', { name: 'Team name' }).fill('Three Clubs')
    // An archer belongs to the named team while EnCountry2 is not 0: three rows now, two after the
    // colleague's change.
    const members = () =>
      withDatabase((db) => db.query<{ EnId: number }>('SELECT EnId FROM Entries WHERE EnCountry2 <> 0 ORDER BY EnId'))
    const [first] = await members()
    // Goes past the page on purpose, so that the open dialog cannot know of it.
    await withDatabase((db) => db.execute(`UPDATE Entries SET EnCountry2 = 0 WHERE EnId = ${first!.EnId}`))
    await edited.getByRole('button', { name: 'Save the team' }).click()
    await edited.getByText('Somebody else has changed this meanwhile.').waitFor()
    await pressAgain(edited.getByRole('button', { name: 'Save the team' }))
    await team.getByText('Three Clubs').waitFor()
    // The second save brings the new name but must not put the removed archer back: two members,
    // not three.
    expect(await members()).toHaveLength(2)
    await team.getByRole('button', { name: 'Delete' }).click()
    await page.getByRole('dialog', { name: 'Three Clubs' }).getByRole('button', { name: 'Delete' }).click()
    await page.getByText('Team deleted.').waitFor()
    expect(await team.count()).toBe(0)
  })
})

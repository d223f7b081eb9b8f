/*
 * Takes a league from its first dialog to its standings, once for each edition. Two competitions
 * with scores serve as manches, and a third without arrows is the master, whose entries are the
 * teams. The page then sets up the league, gives points to a category, maps a team and syncs.
 * Halfway a colleague saves other settings straight to the database, so the sync has to join both
 * sets of changes before the table is read.
 */
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createLeagueStore } from '../../app/core/engine/league/league.store'
import { recomputeQualificationRanking } from '../../app/core/engine/ranking/qualification-ranking.store'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { openScreen } from './support/screens'

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('a league is set up, its teams are matched, and the points of its manches stand in the table', async () => {
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      for (const [tournamentId, ToCode] of [
        [2, 'DRA'],
        [3, 'DRB'],
      ] as const) {
        // The codes begin with DR, the code of the master, and the dialog later lists DRB among
        // its manches.
        const leg = createCompetition({ tournamentId, archers: 48, individualEvents: 4, teamEvents: 1 })
        Object.assign(leg.Tournament[0]!, { ToCode, ToName: `Manche at ${ToCode}`, ToCurrent: 0 })
        await insertCompetition(db, leg)
        // The ranking is computed after the insert because it works on the stored rows, and the
        // points of the league are given by rank.
        await recomputeQualificationRanking(db, tournamentId)
      }
      const master = createCompetition({ archers: 6, individualEvents: 1, teamEvents: 0, arrows: 0 })
      Object.assign(master.Tournament[0]!, { ToCode: 'DR', ToWhenFrom: localDay(), ToWhenTo: localDay() })
      for (const [index, entry] of master.Entries.entries()) {
        // Each entry of the master is a team here, from Team 1 to Team 6, and the row expected in
        // the standings begins with such a name.
        Object.assign(entry, { EnFirstName: 'Team', EnName: String(index + 1) })
      }
      await insertCompetition(db, master)
    })
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/league', 'League')
    await page.getByRole('button', { name: 'Set up a league' }).click()
    const dialog = page.getByRole('dialog', { name: 'Set up a league' })
    await dialog.getByRole('textbox', { name: 'League name' }).fill('Division 2027')
    await dialog.getByText('DRB: Manche at DRB').waitFor()
    await expectAccessible(page)
    await dialog.getByRole('button', { name: 'Set up a league' }).click()
    await page.getByRole('heading', { level: 1, name: 'Division 2027' }).waitFor()

    await page.getByRole('tab', { name: 'Configuration' }).click()
    // Only A and B have a competition behind them.
    await page.getByRole('checkbox', { name: 'Enabled: Manche C' }).uncheck()
    const category = await page.locator('#league-categories option').first().getAttribute('value')
    await page.getByRole('combobox', { name: 'Category' }).fill(category!)
    await page.getByRole('button', { name: 'Add category' }).click()
    // One field takes the points of several ranks: 10 8 means 10 for the first and 8 for the
    // second. The text is split when the field loses the focus, hence the move to another field,
    // and a field for rank 2 then appears.
    await page.getByRole('textbox', { name: 'Points of rank 1' }).first().fill('10 8')
    await page.getByRole('textbox', { name: 'Points of rank 1' }).last().focus()
    await page.getByRole('textbox', { name: 'Points of rank 2' }).waitFor()
    await page.getByRole('button', { name: 'Preview sync' }).click()
    await page.getByText('Preview sync completed.').waitFor()
    await expectAccessible(page)

    const matches = page.getByRole('combobox', { name: /^Map .* to master team/ })
    // Index 1 is the second option of the list. The choice is stored at once, without the button
    // that saves the settings.
    await matches.first().selectOption({ index: 1 })
    await page.getByText('Team mappings saved.').waitFor()
    // What a colleague stores meanwhile outlives the changes that are not stored yet.
    await withDatabase(async (db) => {
      const store = createLeagueStore(db)
      const { settings } = await store.getSettings(1)
      // The colleague drops the stages without a competition, renames the league and stores points
      // for OTHER alone. The category and its points on the page are not among what he saves.
      const stages = settings.stages.filter(({ tournamentId }) => tournamentId)
      const categoryPointSettings = { OTHER: { bracketPointsGrid: [{ rank: 1, points: 1 }] } }
      await store.saveSettings(1, { ...settings, leagueName: 'Division A', stages, categoryPointSettings })
    })
    await page.getByRole('button', { name: 'Sync league' }).click()
    await page.getByText('League sync completed.').waitFor()
    // The name comes from the colleague, as it was not changed on the page. That the points typed
    // here survived as well shows in the standings at the end.
    await page.getByRole('heading', { level: 1, name: 'Division A' }).waitFor()

    // A press of the button ends the typing, and is heard.
    await page.getByRole('tab', { name: 'Configuration' }).click()
    await page.getByRole('textbox', { name: 'League name' }).fill('Division B')
    // The click follows the typing directly, so leaving the field and pressing the button happen
    // in one go, and neither may swallow the other.
    await page.getByRole('button', { name: 'Save settings' }).click()
    await page.getByRole('heading', { level: 1, name: 'Division B' }).waitFor()
    await page.getByRole('tab', { name: 'Standings' }).click()
    // The row reads rank 1, a team and 10 points, the first number of 10 8.
    await page.getByRole('row', { name: /^1 Team .* 10$/ }).waitFor()
    await expectAccessible(page)
    await withDatabase(async (db) => {
      const shot = await db.query(
        'SELECT QuId FROM Qualifications JOIN Entries ON EnId = QuId WHERE EnTournament = 2 AND QuHits > 0',
      )
      // The sync reads the manches without touching their scores: all 48 archers of the first one
      // still have their hits.
      expect(shot).toHaveLength(48)
    })
  })
})

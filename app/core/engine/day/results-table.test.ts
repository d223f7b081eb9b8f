/*
 * Stores a competition of eight archers, reads it back as a bundle and checks the generic results
 * table and its CSV export. The scores are laid out so that ties, a second start, a
 * disqualification and an archer without a session all meet in one table.
 */
import { expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { useDatabase } from '../../../../tests/support/databases'
import { createTournamentStore } from '../tournaments/tournament.store'
import { buildGenericResultsCsvExport, buildGenericResultsTable } from './results-table'

const db = useDatabase('sqlite')

test('the table has the places of the results, and no formula that somebody has registered as', async () => {
  const competition = createCompetition({ archers: 8, individualEvents: 1, teamEvents: 0 })
  const { Tournament, Entries, Qualifications } = competition
  Object.assign(Tournament[0]!, { ToCode: 'É 26/1', ToGolds: '', ToXNine: '9' })
  // Targets fall from 9 as the index rises, so the two archers with 590 come out in reverse: index
  // 2 on target 7 before index 1 on target 8.
  for (const [index, row] of Qualifications.entries()) {
    const QuScore = [600, 590, 590, 580, 570, 560, 0, 550][index]!
    Object.assign(row, { QuScore, QuGold: 5, QuXnine: 2, QuTarget: 9 - index, QuD1Score: 300, QuD2Score: 0 })
  }
  Entries[0]!.EnFirstName = '=1+1'
  // One shoots a second time, another was disqualified, and a third is still to shoot.
  Entries[3]!.EnIndFEvent = 0
  Qualifications[4]!.QuIrmType = 15
  Object.assign(Qualifications[6]!, { QuHits: 0, QuD1Score: 0, QuD1Status: 0, QuSession: 0, QuTarget: 0 })
  // A status without points marks the second distance as shot, so this archer shows 0 there and
  // the others nothing.
  Object.assign(Qualifications[1]!, { QuD2Status: 1 })
  await insertCompetition(db, competition)

  const bundle = await createTournamentStore(db).getTournamentBundle(1)
  const { columns, rows } = buildGenericResultsTable(bundle)
  // Sixteen fixed columns come before the distances. The empty ToGolds gives the default heading,
  // while ToXNine gives "9 count".
  expect(columns.slice(16).map(({ header }) => header)).toEqual([
    ...['Distance 1 score', 'Distance 2 score', 'Total score', '10/gold count', '9 count', 'Rank', 'IRM status'],
  ])
  const shown = rows.map((row) => [row.total_score, row.rank, row.irm_status, row.distance_2_score])
  // The archer without a session comes first. The shared place 2 is followed by 4, and those
  // without a rank close the session, sorted by target.
  expect(shown).toEqual([
    [0, undefined, '', undefined],
    [600, 1, '', undefined],
    [590, 2, '', undefined],
    [590, 2, '', 0],
    [560, 4, '', undefined],
    [550, 5, '', undefined],
    [570, undefined, 'DSQ', undefined],
    [580, undefined, '', undefined],
  ])
  const { filename, content } = buildGenericResultsCsvExport(bundle)
  // The accented letter, the space and the slash become hyphens, and the leading one is cut. The
  // quote before =1+1 makes a spreadsheet read the name as text.
  expect([filename, content.includes(",'=1+1,")]).toEqual(['results-generic-26-1.csv', true])
})

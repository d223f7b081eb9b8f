/*
 * Compares reading the whole day of a competition in its finals with plain queries for the tables
 * behind it. The setup settles the ties of all 18 events first, so that the day is read with its
 * brackets under way. The baseline asks for the columns and does nothing with them, which leaves
 * the assembling as the main difference. The limit depends on the dialect.
 */
import { beforeEach, describe } from 'vitest'
import type { Database } from '../../app/core/db/database'
import { readDay } from '../../app/core/engine/day/day'
import { PARTICIPANT_COLUMNS } from '../../app/core/engine/day/participants'
import { createBracketStore } from '../../app/core/engine/finals/bracket.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { useDatabase } from '../support/databases'
import { benchRatio } from './support/ratio'

const { entries, qualifications, countries, divisions, classes, target_faces } = PARTICIPANT_COLUMNS

const MATCH = ['Score', 'SetScore', 'SetPoints', 'SetPointsByEnd', 'WinnerSet', 'Tie', 'Arrowstring', 'Tiebreak']
/**
 * The prefix goes before each name: with `Fin`, `Score` becomes `FinScore` and `MatchNo` becomes
 * `FinMatchNo`. The team table has the same columns under `Tf`.
 */
const matchColumns = (prefix: string) =>
  [...MATCH, 'TbClosest', 'TbDecoded', 'WinLose', 'IrmType', 'Golds', 'XNines', 'Coach', 'Status', 'Confirmed']
    .concat('DateTime', 'MatchNo', 'Event')
    .map((column) => prefix + column)
const rankColumns = (prefix: string) =>
  ['Event', 'Rank', 'RankFinal', 'TieBreak', 'TbClosest', 'TbDecoded', 'SO', 'IrmType', 'IrmTypeFinal']
    .concat('Score', 'Gold', 'Xnine', 'Hits')
    .map((column) => prefix + column)

/** Everything that the day is made of, and nothing made of it. */
async function readTables(db: Database) {
  // The columns are joined with commas and the source follows `FROM`, its condition included. A
  // column that the day starts to read belongs here too, or the baseline reads less than the day
  // and the ratio rises for no fault of the code.
  const tables: [columns: readonly string[], source: string][] = [
    [['*'], 'Tournament WHERE ToId = 1'],
    [entries, 'Entries WHERE EnTournament = 1'],
    [qualifications, 'Entries JOIN Qualifications ON QuId = EnId WHERE EnTournament = 1'],
    [countries, 'Countries WHERE CoTournament = 1'],
    [divisions, 'Divisions WHERE DivTournament = 1'],
    [classes, 'Classes WHERE ClTournament = 1'],
    [target_faces, 'TargetFaces WHERE TfTournament IN (0, 1)'],
    [['SesOrder', 'SesName', 'SesType', 'SesFirstTarget'], 'Session WHERE SesTournament = 1'],
    [['*'], 'FinSchedule WHERE FSTournament = 1'],
    [['*'], 'Events WHERE EvTournament = 1'],
    [['*'], 'EventClass WHERE EcTournament = 1'],
    [['FinAthlete', ...matchColumns('Fin')], 'Finals WHERE FinTournament = 1'],
    [['TfTeam', 'TfSubTeam', ...matchColumns('Tf')], 'TeamFinals WHERE TfTournament = 1'],
    [['IndId', ...rankColumns('Ind')], 'Individuals WHERE IndTournament = 1'],
    [['TeCoId', 'TeSubTeam', ...rankColumns('Te')], 'Teams WHERE TeTournament = 1'],
    [['TfcCoId', 'TfcSubTeam', 'TfcEvent', 'TfcId'], 'TeamFinComponent WHERE TfcTournament = 1'],
    [['TcCoId', 'TcSubTeam', 'TcEvent', 'TcId'], 'TeamComponent WHERE TcTournament = 1'],
    [['*'], 'Grids'],
    [['*'], 'Phases'],
    [['*'], 'Targets'],
  ]
  // Awaited one by one, so the baseline pays a round trip for each of the 20 queries.
  for (const [columns, source] of tables) await db.query(`SELECT ${columns.join(', ')} FROM ${source}`)
}

describe.each([
  ['SQLite', 'sqlite', 4],
  ['MariaDB', 'mysql', 5],
] as const)('a competition in its finals on %s', (name, dialect, atMost) => {
  const db = useDatabase(dialect)
  beforeEach(async () => {
    await insertCompetition(db, createCompetition({ archers: 400, individualEvents: 12, teamEvents: 6 }))
    // Individual and team events go through separate stores: 12 and 6 make the 18 of the title.
    for (const team of [false, true]) {
      const store = createBracketStore(db, { team })
      for (const { code } of (await store.overview(1)).events) {
        const { pendingTies } = await store.detail(1, code)
        // Takes the tied in the order in which they are listed: a tie at rank 5 between a and b is
        // sent as `{ 5: [a, b] }`. An event without ties sends an empty order.
        await store.shootOff(1, code, { order: Object.fromEntries(pendingTies.map(({ rank, ids }) => [rank, ids])) })
      }
    }
  })

  benchRatio(`The day of 400 archers in 18 events on ${name}, against the same columns with one query a table`, {
    atMost,
    rounds: 31,
    work: () => readDay(db, 1),
    baseline: () => readTables(db),
  })
})

/*
 * Times the correction of one match in a bracket that has been shot to the last place, against
 * plainly reading the rows involved. The setup makes one event of 128 with its classification
 * events, settles the ties and enters all matches. The timed entry then turns a result of the
 * first round around, so what follows from it has to change too.
 */
import { beforeEach, describe } from 'vitest'
import type { Database } from '../../app/core/db/database'
import { createBracketStore } from '../../app/core/engine/finals/bracket.store'
import { classificationEvents } from '../../app/core/engine/rules/classification-events'
import { createCompetition, insertCompetition } from '../support/competition'
import { useDatabase } from '../support/databases'
import { benchRatio } from './support/ratio'

const ARCHERS = 128

/** The rows that a match of the event concerns. */
async function readRows(db: Database) {
  const queries = [
    'SELECT * FROM Tournament WHERE ToId = 1',
    'SELECT * FROM Events WHERE EvTournament = 1 AND EvTeamEvent = 0',
    'SELECT * FROM Finals WHERE FinTournament = 1',
    'SELECT * FROM Individuals WHERE IndTournament = 1',
    'SELECT * FROM Entries WHERE EnTournament = 1',
    'SELECT Qualifications.* FROM Qualifications JOIN Entries ON EnId = QuId WHERE EnTournament = 1',
    'SELECT * FROM Countries WHERE CoTournament = 1',
    'SELECT * FROM Grids',
    'SELECT * FROM Phases',
    'SELECT * FROM Targets',
  ]
  for (const sql of queries) await db.query(sql)
}

describe.each([
  ['SQLite', 'sqlite', 3],
  ['MariaDB', 'mysql', 4],
] as const)('a bracket of 128 for every place on %s', (name, dialect, atMost) => {
  const db = useDatabase(dialect)
  const store = createBracketStore(db)
  let code = ''
  // Counts the timed entries, which take matches 128, 130 and so on. The first round ends at 254,
  // which leaves room for 64 of them.
  let correction = 0

  // `matchNo` is the number of the first side and the second has the next one: 254 covers 254 and
  // 255. `winner` is the index of the winning side, 0 or 1.
  const enter = (event: string, matchNo: number, winner = 0) =>
    store.enterMatch(1, event, matchNo, {
      sides: [0, 1].map((side) => ({ matchNo: matchNo + side, arrows: side === winner ? 'LLLLLLLLL' : 'JJJJJJJJJ' })),
    })

  /** All has been shot, to the last place. */
  beforeEach(async () => {
    const competition = createCompetition({ archers: ARCHERS, individualEvents: 1, teamEvents: 0 })
    const [event] = competition.Events
    Object.assign(event!, { EvFinalFirstPhase: ARCHERS / 2, EvNumQualified: ARCHERS })
    competition.Events.push(...classificationEvents(event!, ARCHERS, []))
    code = event!.EvCode
    await insertCompetition(db, competition)
    const { pendingTies } = await store.detail(1, code)
    await store.shootOff(1, code, { order: Object.fromEntries(pendingTies.map(({ rank, ids }) => [rank, ids])) })
    // The main event stands first in the list, so it is played before the classification events
    // that were added after it.
    for (const event of competition.Events) {
      // Counts down because the higher numbers are the earlier rounds: a first phase of 64 starts
      // at 4 × 64 − 2 = 254, and match 0 comes last.
      for (let match = 4 * event.EvFinalFirstPhase - 2; match >= 0; match -= 2) await enter(event.EvCode, match)
    }
  })

  benchRatio(`A match entered, fed and answered on ${name}, against reading its rows`, {
    atMost,
    rounds: 31,
    // One match of the first round after the other goes to the other side, which changes all that follows.
    work: () => enter(code, ARCHERS + 2 * correction++, 1),
    baseline: () => readRows(db),
  })
})

/*
 * Two tests draw team brackets in a SQLite database and read back what the draw left in the
 * tables. One settles a tie that reaches into the bracket behind the cut and expects the ranks to
 * follow the decision. The other repeats a draw with the order read back from it, after a line-up
 * has changed in between.
 */
import { expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { useDatabase } from '../../../../tests/support/databases'
import type { TeamFinComponentRow, TeamsRow } from '../../db/schema'
import { insertRow } from '../../db/statements'
import { recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { teamOf } from '../ranking/team-key'
import { drawBrackets } from './bracket-draw'
import { drawnOrder } from './brackets.linked'
import type { PendingTie } from './seeding'

const db = useDatabase('sqlite')

test('equal teams keep the order in which they were drawn into the bracket behind the cut', async () => {
  const competition = createCompetition({ archers: 96 })
  const main = competition.Events.find(({ EvTeamEvent }) => EvTeamEvent === 1)!
  Object.assign(main, { EvFinalFirstPhase: 2, EvNumQualified: 4 })
  const clubs = [...new Set(competition.Entries.map(({ EnCountry }) => EnCountry))]
  for (const [index, row] of competition.Qualifications.entries()) {
    // Clubs from the fifth on score alike: index 2 gives 298, while index 4 and index 9 both give
    // 296. The tie therefore starts right behind the cut.
    const place = Math.min(4, clubs.indexOf(competition.Entries[index]!.EnCountry))
    Object.assign(row, { QuScore: 300 - place, QuGold: 0, QuXnine: 0 })
  }
  await insertCompetition(db, competition)
  const level = { ...main, EvCode: 'LEVEL', EvCodeParent: main.EvCode, EvFirstQualified: 5, EvWinnerFinalRank: 5 }
  await db.transaction([insertRow('Events', level)])

  let decided: readonly number[] = []
  await drawBrackets(db, 1, true, main.EvCode, {
    order([tie]) {
      decided = tie!.ids.toReversed()
      return { [tie!.rank]: decided }
    },
  })
  // The draw has already ranked everybody at its end; ranking once more must not undo the
  // decision.
  await recomputeQualificationRanking(db, 1)
  const sql = 'SELECT TeCoId FROM Teams WHERE TeEvent = ? AND TeRank BETWEEN 5 AND 8 ORDER BY TeRank'
  const entered = await db.query<TeamsRow>(sql, [main.EvCode])
  expect(entered.map(({ TeCoId }) => TeCoId)).toEqual(decided.slice(0, 4).map(teamOf))
})

test('the same draw from a linked computer leaves who has come into a team since', async () => {
  const competition = createCompetition({ archers: 96 })
  await insertCompetition(db, competition)
  const { EvCode } = competition.Events.find(({ EvTeamEvent }) => EvTeamEvent === 1)!
  const order = (ties: readonly PendingTie[]) => Object.fromEntries(ties.map(({ rank, ids }) => [rank, ids]))
  await drawBrackets(db, 1, true, EvCode, { order })
  const members = () =>
    db.query<TeamFinComponentRow>('SELECT * FROM TeamFinComponent WHERE TfcEvent = ? ORDER BY TfcId', [EvCode])
  const [{ TfcId }] = (await members()) as [TeamFinComponentRow]
  // The line-up now differs from the one the draw copied, so copying it again would show.
  await db.execute('UPDATE TeamFinComponent SET TfcId = 1 WHERE TfcId = ?', [TfcId])
  const changed = await members()
  // A whole order given as plain data lets the draw notice that everybody already stands in place,
  // and it then skips copying the line-ups.
  const elsewhere = { order: await drawnOrder(db, 1, EvCode, true), isWhole: true, shotMatches: 0 }
  await drawBrackets(db, 1, true, EvCode, elsewhere)
  expect(await members()).toEqual(changed)
})

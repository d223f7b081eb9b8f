/*
 * Checks that corrections to scores and entries respect a bracket once it is drawn, for archers
 * and for teams. Before each test a competition is inserted, ranked and drawn, so that the tests
 * begin with two drawn brackets of four. Most of them then change rows directly in the database,
 * call recomputeQualificationRanking, and compare the places before and after. The last test does
 * without the database rows and hands made-up events, slots and marks to behindDraw.
 */
import { beforeEach, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { useDatabase } from '../../../../tests/support/databases'
import { createRandom } from '../../../../tests/support/shooting'
import type { EventsRow, IndividualsRow, TeamsRow } from '../../db/schema'
import { insertRow, type RowValues, updateRows } from '../../db/statements'
import { behindDraw } from './drawn-brackets'
import { loadCompetition, recomputeQualificationRanking } from './qualification-ranking.store'
import { byScore, type Scored } from './ranking'
import { rerank } from './reranking'

const db = useDatabase('sqlite')

const PLACES = 4
const WOMEN = 'CLS1F'
const TEAMS = 'CLS1T'

const update = (table: string, changes: RowValues, key: RowValues) => db.transaction([updateRows(table, changes, key)])
const individuals = () =>
  db.query<IndividualsRow & Scored>(`
    SELECT Individuals.*, QuScore AS score, QuGold AS gold, QuXnine AS xnine
    FROM Individuals JOIN Qualifications ON QuId = IndId WHERE IndEvent = '${WOMEN}' ORDER BY IndRank, IndId`)
const teams = () =>
  db.query<TeamsRow & Scored>(`
    SELECT Teams.*, TeScore AS score, TeGold AS gold, TeXnine AS xnine
    FROM Teams WHERE TeEvent = '${TEAMS}' ORDER BY TeRank, TeCoId, TeSubTeam`)

/** Draws both brackets, ties as they are listed. */
async function draw() {
  // The list is read once, before the loop, so the ranks written here cannot change its order.
  for (const [index, { IndId, IndSO, IndRank }] of (await individuals()).entries()) {
    // Those marked for a shoot-off may share a rank, and their position in the list parts them:
    // two on rank 4 at indexes 3 and 4 get 4 and 5.
    const rank = IndSO ? index + 1 : IndRank
    // The final rank of those in the bracket stays open as 0, while the others have theirs
    // already.
    await update('Individuals', { IndRank: rank, IndRankFinal: rank > PLACES ? rank : 0 }, { IndId })
    if (rank > PLACES) continue
    // Ranks 1 to 4 go to the slots 4 to 7, the first round of a bracket of four.
    await db.transaction([
      insertRow('Finals', { FinTournament: 1, FinEvent: WOMEN, FinMatchNo: 3 + rank, FinAthlete: IndId }),
    ])
  }
  for (const [index, { TeCoId, TeSubTeam, TeSO, TeRank }] of (await teams()).entries()) {
    const rank = TeSO ? index + 1 : TeRank
    await update('Teams', { TeRank: rank, TeRankFinal: rank > PLACES ? rank : 0 }, { TeCoId, TeSubTeam })
    if (rank > PLACES) continue
    await db.transaction([
      insertRow('TeamFinals', {
        TfTournament: 1,
        TfEvent: TEAMS,
        TfMatchNo: 3 + rank,
        TfTeam: TeCoId,
        TfSubTeam: TeSubTeam,
      }),
    ])
  }
  // Marks both events as drawn, once their slots are filled.
  await update('Events', { EvShootOff: 1 }, { EvTournament: 1 })
}

/**
 * One result in each bracket is enough for it to count as being shot. Without one, a correction
 * can still take the draw back, as a later test shows.
 */
const shootFirstMatch = () =>
  db.transaction([
    updateRows('Finals', { FinSetScore: 2 }, { FinMatchNo: 4 }),
    updateRows('TeamFinals', { TfArrowstring: 'KLJ' }, { TfMatchNo: 4 }),
  ])

const isDrawn = async (code: string) => {
  const [event] = await db.query<EventsRow>('SELECT * FROM Events WHERE EvCode = ?', [code])
  return event!.EvShootOff === 1
}

/**
 * The fixed seed makes a run of the file repeatable. The tests draw from one sequence, so a case
 * that runs alone gets other numbers than in the whole run.
 */
const random = createRandom(5)
const upTo = (limit: number) => Math.floor(random() * limit)

/** Forty-eight archers, many of them level. */
beforeEach(async () => {
  const competition = createCompetition({ archers: 48 })
  for (const row of competition.Qualifications) {
    // Scores from 500 to 529 and golds from 0 to 2 leave many archers level, also around the last
    // place in the bracket.
    const score = 500 + upTo(30)
    Object.assign(row, { QuScore: score, QuD1Score: score, QuD2Score: 0, QuGold: upTo(3), QuXnine: 0 })
  }
  for (const event of competition.Events) Object.assign(event, { EvFinalFirstPhase: 2, EvNumQualified: PLACES })
  await insertCompetition(db, competition)
  await recomputeQualificationRanking(db, 1)
  await draw()
})

/**
 * Parts the rows by their mark: those with one must keep rank and mark, those with 0 are ranked by
 * score behind them. byScores works out anew what rank and final rank the latter should have, to
 * be compared with what is stored.
 */
const placesOf = (rows: readonly (Scored & { id: number; rank: number; final: number; mark: number })[]) => {
  const inside = rows.filter(({ mark }) => mark)
  const behind = rows.filter(({ mark }) => !mark)
  return {
    inside: inside.map(({ id, rank, mark }) => [id, rank, mark]),
    behind: behind.map(({ id, rank, final }) => [id, rank, final]),
    byScores: behind.map((one) => {
      // With four inside and two better scores behind them, this gives 7. Equal scores share a
      // rank, as neither counts as better.
      const rank = inside.length + 1 + behind.filter((other) => byScore(other, one) < 0).length
      return [one.id, rank, rank]
    }),
  }
}
const places = async () => [
  placesOf(
    (await individuals()).map((row) => ({
      ...row,
      id: row.IndId,
      rank: row.IndRank,
      final: row.IndRankFinal,
      mark: row.IndSO,
    })),
  ),
  placesOf(
    (await teams()).map((row) => ({
      ...row,
      id: row.TeCoId,
      rank: row.TeRank,
      final: row.TeRankFinal,
      mark: row.TeSO,
    })),
  ),
]

// Twelve rounds of six corrections, as a single one may well miss the critical places.
test.each(Array.from({ length: 12 }, (_, index) => index))(
  'whatever is corrected while a bracket is being shot, nobody in it loses his place (%i)',
  async () => {
    await shootFirstMatch()
    const before = await places()
    for (let correction = 0; correction < 6; correction++) {
      const QuId = 10_001 + upTo(48)
      // From 480 to 539, which reaches beyond the first scores on both sides: archers behind can
      // overtake those in the bracket, and those in it can fall far back.
      await update('Qualifications', { QuScore: 480 + upTo(60), QuGold: upTo(5) }, { QuId })
      // Somebody leaves the event by mistake, and comes back.
      const EnId = 10_001 + upTo(48)
      await update('Entries', { EnClass: 'U21F' }, { EnId })
      await recomputeQualificationRanking(db, 1)
      // Odd ids belong to one class and even ones to the other, so the id is enough to restore it.
      // The ranking ran in between, so he had really left the event for a while.
      await update('Entries', { EnClass: EnId % 2 ? 'S1F' : 'S1H' }, { EnId })
      await recomputeQualificationRanking(db, 1)

      const after = await places()
      expect(after.map(({ inside }) => inside)).toEqual(before.map(({ inside }) => inside))
      for (const { behind, byScores } of after) expect(behind).toEqual(byScores)
      expect(await Promise.all([WOMEN, TEAMS].map(isDrawn))).toEqual([true, true])
      // Another pass finds nothing to change, so the stored ranks agree with what the ranking
      // itself works out.
      expect(rerank((await loadCompetition(db, 1))!)).toEqual([])
    }
  },
)

test('behind a bracket, corrected scores give their ranks, but nobody that of whoever plays on below it', async () => {
  // Turned round, the list of those behind the bracket begins with the last of them, who is to
  // improve. Its end is the best placed, who plays on below.
  const [winner, ...others] = (await individuals()).filter(({ IndSO }) => !IndSO).toReversed()
  const player = others.at(-1)!
  const [{ EvCode, ...event } = { EvCode: '' }] = await db.query<EventsRow>(
    `SELECT * FROM Events WHERE EvCode = '${WOMEN}'`,
  )
  // The player gets a slot in a lower bracket whose parent is the main event, and with it a place
  // that scores may no longer take from him.
  await db.transaction([
    insertRow('Events', { ...event, EvCode: 'LEVEL', EvCodeParent: EvCode, EvFirstQualified: 5 }),
    insertRow('Finals', { FinTournament: 1, FinEvent: 'LEVEL', FinMatchNo: 4, FinAthlete: player.IndId }),
    updateRows('Individuals', { IndRankFinal: player.IndRank }, { IndId: player.IndId }),
  ])

  // The same score with nine golds, where nobody else has more than two, would put him ahead of
  // the player.
  await update('Qualifications', { QuScore: player.score, QuGold: 9 }, { QuId: winner!.IndId })
  await recomputeQualificationRanking(db, 1)
  const after = new Map((await individuals()).map((row) => [row.IndId, row]))
  // He moves up as far as the place right behind the player, and no further.
  expect(after.get(winner!.IndId)).toMatchObject({ IndRank: player.IndRank + 1, IndRankFinal: player.IndRank + 1 })
  expect(after.get(player.IndId)).toMatchObject({ IndRank: player.IndRank, IndRankFinal: player.IndRank })
  expect(await isDrawn(WOMEN)).toBe(true)
})

test('a team in a bracket that is being shot stays when it is no longer complete', async () => {
  await shootFirstMatch()
  const [team] = await teams()
  const archers = () => db.query('SELECT TcId FROM TeamComponent WHERE TcCoId = ? ORDER BY TcOrder', [team!.TeCoId])
  const before = await archers()
  // Takes the whole country out of the team event, so the team could not be formed again.
  await update('Entries', { EnTeamFEvent: 0 }, { EnCountry: team!.TeCoId })
  await recomputeQualificationRanking(db, 1)
  expect((await teams())[0]).toEqual(team)
  expect(await archers()).toEqual(before)
  // Makes sure that the comparison above was not one of two empty lists.
  expect(before).toHaveLength(3)
})

test('a draw that a correction takes back calls nobody to its matches any more', async () => {
  const [best] = await individuals()
  // The best archer falls out of the first four. No match has been shot here, so the draws can be
  // taken back.
  await update('Qualifications', { QuScore: 0, QuD1Score: 0, QuGold: 0 }, { QuId: best!.IndId })
  await recomputeQualificationRanking(db, 1)
  expect(await Promise.all([WOMEN, TEAMS].map(isDrawn))).toEqual([false, false])
  // The slots may stay as rows, but they must not name anybody.
  expect(await db.query('SELECT 1 FROM Finals WHERE FinAthlete > 0')).toEqual([])
  expect(await db.query('SELECT 1 FROM TeamFinals WHERE TfTeam > 0')).toEqual([])
})

test('places that brackets leave, behind or between them, go to who lost a shoot-off, then to the others by their scores', () => {
  const main = {
    EvCode: 'RM',
    EvTeamEvent: 0,
    EvCodeParent: '',
    EvShootOff: 1,
    EvFinalFirstPhase: 1,
    EvFirstQualified: 1,
    EvNumQualified: 2,
    EvElimType: 0,
  }
  // The main bracket covers places 1 and 2, this one 5 and 6. That leaves 3 and 4 between them,
  // and whatever comes after 6.
  const level = { ...main, EvCode: 'RM2', EvCodeParent: 'RM', EvFirstQualified: 5 }
  const slots = [1, 2, 5, 6].map((id) => ({ event: id > 2 ? 'RM2' : 'RM', team: 0, id, isShot: 1 }))
  // The seventh is deleted, and the ninth has come to this computer alone since the draw.
  const marks = { 1: -1, 2: 2, 3: 2, 4: 0, 5: -1, 6: 7, 8: 7, 9: -1, 10: 0 }
  const stored = Object.entries(marks).map(([id, mark]) => ({ id: Number(id), rank: Number(id), finalRank: 0, mark }))
  const { keepsPlace, placeOf } = behindDraw({ events: [main, level], slots }, main, stored)
  const others = stored.filter(({ id }) => !keepsPlace(id)).map(({ id }) => id)
  // The third and the eighth lost a shoot-off and keep their places. The ninth has a mark too, but
  // neither a slot nor a shoot-off that he shares with somebody, so he is ranked with the others.
  expect(others).toEqual([4, 9, 10])
  // The others are passed on with their order among themselves: 4 comes first and gets place 4,
  // while 9 and 10 follow with 8 and 9. The eighth moves up to 7, as the seventh is gone.
  const places = stored.map(({ id }) => placeOf(id, others.indexOf(id) + 1).place)
  expect(places).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9])

  // A file may tell of a draw without its matches.
  const { placeOf: placeAsDrawn } = behindDraw({ events: [main], slots: [] }, main, stored.slice(0, 3))
  // Without slots, the stored marks and ranks have to be enough to keep the first three in order.
  expect([1, 2, 3].map((id) => placeAsDrawn(id).place)).toEqual([1, 2, 3])
})

/*
 * Exercises the bracket store against a real database in each dialect, from the draw through every
 * match to final places, for archers and for teams. Before each test a competition with one main
 * event and its classification events is inserted, and the tests then act through the store, or
 * change scores and entries directly and let the ranking be recomputed. A bracket has to be drawn
 * before matches are entered, and rounds are entered from the highest match number down, because
 * winners move to lower numbers. Refusals are checked by error code together with the stored data
 * that they carry.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { sum } from '../../collections'
import { rowOf } from '../../db/rows'
import type { QualificationsRow } from '../../db/schema'
import { Qualifications } from '../../db/schema/qualification'
import { type RowValues, updateRows } from '../../db/statements'
import { recomputeAfter } from '../ranking/qualification-ranking.store'
import { classificationEvents } from '../rules/classification-events'
import { type Match, matchAt, matchesOf } from './bracket'
import { createBracketStore } from './bracket.store'
import type { BracketDetail } from './bracket-detail'
import { entryOf, holds } from './match-entry'
import { STANDARD_PHASES } from './phases'
import { shownBrackets } from './shown-brackets'

const WOMEN = 'CLS1F'

describe.each(DIALECTS)('the brackets of a competition on %s', (dialect) => {
  const db = useDatabase(dialect)
  const store = createBracketStore(db)

  /** Enters all matches of a bracket; the first side wins each. */
  async function play(code: string, firstPhase: number): Promise<BracketDetail | undefined> {
    // Stays undefined when `firstPhase` is 0, since the loop would then start at -2 and enter
    // nothing.
    let detail: BracketDetail | undefined
    // With `firstPhase` 8 this runs 30, 28, … 0, which makes 16 matches. Counting down plays each
    // round before the one that its winners reach; counting up would enter matches whose sides are
    // still empty.
    for (let matchNo = 4 * firstPhase - 2; matchNo >= 0; matchNo -= 2) {
      const sides = ['LLLLLLLLL', 'JJJJJJJJJ'].map((arrows, side) => ({ matchNo: matchNo + side, arrows }))
      detail = await store.enterMatch(1, code, matchNo, { sides })
    }
    return detail
  }

  /** Twenty women, of whom sixteen qualify and play for every place. */
  beforeEach(async () => {
    const competition = createCompetition({ archers: 40 })
    // The classification events must join the rows before these are inserted, as nothing adds them
    // to the database later.
    competition.Events.push(...classificationEvents(competition.Events[0]!, 16, []))
    await insertCompetition(db, competition)
  })

  test('an event goes from its draw to the last place', async () => {
    const statusOf = async (code: string) => (await store.overview(1)).events.find((event) => event.code === code)
    expect(await statusOf(WOMEN)).toMatchObject({ entrants: 20, ranked: 20, pendingTies: 0, status: 'ready' })
    await store.shootOff(1, WOMEN)
    expect(await statusOf(WOMEN)).toMatchObject({ status: 'running' })

    const played = await play(WOMEN, 8)
    expect(played).toMatchObject({ shotMatches: 16, entrants: Array(20).fill({ irm: 0 }) })
    // The main bracket has to be finished first, because its losers are the ones who fill the
    // classification events.
    for (const { event } of played!.classification) await play(event.EvCode, event.EvFinalFirstPhase)
    const { entrants } = await store.detail(1, WOMEN)
    // The expected list is 1 to 20, so each place is given exactly once, also to the four who did
    // not qualify. The comparer is needed because a plain sort would put 10 before 2.
    expect(entrants.map(({ finalRank }) => finalRank).sort((a, b) => a - b)).toEqual([...Array(21).keys()].slice(1))
    expect(await statusOf(WOMEN)).toMatchObject({ status: 'done' })
  })

  const WIN = 'LLLLLLLLL'
  const LOSS = 'JJJJJJJJJ'
  const sidesOf = (matchNo: number, ...arrows: string[]) =>
    arrows.map((arrows, side) => ({ matchNo: matchNo + side, arrows }))

  test('a score is not written over one that its scorer has not seen', async () => {
    await store.shootOff(1, WOMEN)
    const state = shownBrackets(await store.detail(1, WOMEN)).get(WOMEN)!
    // Taken before anything is shot, so it goes stale with the first entry. The second entry still
    // passes, because what it brings is already stored; the third matches neither the old nor the
    // new content and is refused.
    const was = entryOf(state, matchAt(state, 16)!)
    const entry = { sides: sidesOf(16, 'LLL', 'JJJ'), was }
    await store.enterMatch(1, WOMEN, 16, entry)
    // It comes again when its answer was lost.
    await store.enterMatch(1, WOMEN, 16, entry)
    const late = store.enterMatch(1, WOMEN, 16, { sides: sidesOf(16, 'III', 'JJJ'), was })
    const stored = { mode: 'arrows', sides: sidesOf(16, 'LLL', 'JJJ') }
    await expect(late).rejects.toMatchObject({ code: 'SCORE_CHANGED', status: 409, stored })
    // The same rejected promise is awaited a second time, now to get at the error: its `stored`
    // sides serve as the new `was`, with which the correction is accepted.
    const refused = await late.catch((error) => error)
    await store.enterMatch(1, WOMEN, 16, { sides: sidesOf(16, WIN, LOSS), was: refused.stored })

    // Another archer has come meanwhile.
    const [first] = entryOf(state, matchAt(state, 8)!).sides
    // `state` dates from before match 16 was won, so `first` describes side 8 without the winner
    // who has since moved there. A `was` may name just one side of a match.
    const other = { sides: [{ matchNo: 8, arrows: 'LLL' }], was: { sides: [first!] } }
    await expect(store.enterMatch(1, WOMEN, 8, other)).rejects.toMatchObject({ code: 'SCORE_CHANGED' })
  })

  test('nobody draws, resizes or resets over matches that he has not heard of', async () => {
    // The draw is checked before the sides are looked at, so an empty list is enough to get this
    // refusal.
    await expect(store.enterMatch(1, WOMEN, 16, { sides: [] })).rejects.toMatchObject({ code: 'BRACKET_NOT_READY' })
    await store.shootOff(1, WOMEN)
    // Keeps the count from the first answer, 1. After match 18 two matches are stored, so all
    // three calls below come with an outdated count and must change nothing.
    const { shotMatches } = await store.enterMatch(1, WOMEN, 16, { sides: sidesOf(16, WIN, LOSS) })
    await store.enterMatch(1, WOMEN, 18, { sides: sidesOf(18, WIN, LOSS) })
    const refusal = { code: 'MATCHES_SHOT', stored: { shotMatches: 2 } }
    await expect(store.shootOff(1, WOMEN, { shotMatches })).rejects.toMatchObject(refusal)
    await expect(store.reset(1, WOMEN, { shotMatches })).rejects.toMatchObject(refusal)
    await expect(store.setPhase(1, WOMEN, { phase: 4, shotMatches })).rejects.toMatchObject(refusal)

    const smaller = await store.setPhase(1, WOMEN, { phase: 4, shotMatches: 2 })
    expect(smaller).toMatchObject({ event: { EvNumQualified: 8, EvShootOff: 0 }, shotMatches: 0 })
    // A bracket that starts at phase 4 has the match numbers 0 to 15, one row for each side.
    expect(smaller.finals).toHaveLength(16)
    await expect(store.setPhase(1, WOMEN, { phase: 12 })).rejects.toMatchObject({ status: 400 })
    // Whoever did not qualify plays in the levels that the smaller bracket leaves.
    const drawn = await store.shootOff(1, WOMEN)
    // The level from place 9 is drawn together with the main event and has its matches at once.
    // The events from 5 and 13 stay empty until somebody loses into them.
    expect(drawn.classification.map(({ from, isLevel, finals }) => [from, isLevel, finals.length])).toEqual([
      ...[
        [5, false, 0],
        [9, true, 8],
        [13, false, 0],
      ],
    ])
  })

  test('who has not shot yet is named before the draw, and missed in the bracket after it', async () => {
    const { entrants } = await store.detail(1, WOMEN)
    const late = entrants.slice(10).map(({ id }) => id)
    const shot = (id: number) => db.query<QualificationsRow>('SELECT * FROM Qualifications WHERE QuId = ?', [id])
    // The full rows are saved before the next change overwrites them, so that the same scores can
    // be written back after the draw.
    const cards = (await Promise.all(late.map(shot))).flat()
    // The inner `db` is the one that `recomputeAfter` hands over and hides the outer one. `QuId`
    // is split off because it selects the row and is not among the values to write.
    const change = (rows: readonly RowValues[]) =>
      recomputeAfter(db, 1, (db) =>
        db.transaction(rows.map(({ QuId, ...row }) => updateRows('Qualifications', row, { QuId: QuId! }))),
      )
    await change(late.map((QuId) => rowOf(Qualifications, { QuId, QuSession: 2 })))
    const detail = await store.detail(1, WOMEN)
    expect(detail.unfinished).toHaveLength(late.length)
    await store.shootOff(1, WOMEN)
    await store.enterMatch(1, WOMEN, 18, { sides: sidesOf(18, WIN, LOSS) })
    expect((await store.detail(1, WOMEN)).rankingChanged).toBe(false)
    await change(cards)
    expect((await store.detail(1, WOMEN)).rankingChanged).toBe(true)
  })

  test('a bracket says when the ranking has changed since its draw, and who has left', async () => {
    await store.shootOff(1, WOMEN)
    const drawn = await store.enterMatch(1, WOMEN, 16, { sides: sidesOf(16, WIN, LOSS) })
    expect(drawn.rankingChanged).toBe(false)
    const [best, second] = drawn.entrants
    const correct = (points: number) =>
      recomputeAfter(db, 1, (db) =>
        db.transaction([updateRows('Qualifications', { QuScore: points }, { QuId: second!.id })]),
      )
    // Gives whether the ranking differs from the draw, whether the second archer still stands
    // second, and whether she has left. The order must survive a changed score, because it is that
    // of the draw.
    const seen = async () => {
      const { rankingChanged, entrants } = await store.detail(1, WOMEN)
      return [rankingChanged, entrants[1]!.id === second!.id, entrants[1]!.withdrawn]
    }
    await correct(best!.score + 1)
    expect(await seen()).toEqual([true, true, false])
    // With the old score back the notice disappears, so it comes from comparing the rankings and
    // is not a mark that stays once set.
    await correct(second!.score)
    expect(await seen()).toEqual([false, true, false])
    const leave = updateRows('Entries', { EnIndFEvent: 0 }, { EnId: second!.id })
    await recomputeAfter(db, 1, (db) => db.transaction([leave]))
    expect(await seen()).toEqual([true, true, true])
  })

  test('four scorers at once, with mistakes and a withdrawal, end as one who enters match by match', async () => {
    // Set after the draw and before any scoring, since `truth` reads it on each call.
    let out = 0
    /** What is shot in a match, whoever comes into it; who has left after the first round starts in no later one. */
    const truth = (code: string, match: Match) => {
      const ids = match.map((side) => side.FinAthlete)
      // Depends only on who meets and on the match number, so any order of entry gives the same
      // winner. For ids 5 and 9 in match 16 the sum is 30, divisible by 3, and 9 wins; in match 18
      // it is 32, and 5 wins.
      const better = (sum(ids) + match[0].FinMatchNo) % 3 ? Math.min(...ids) : Math.max(...ids)
      const hasLeft = code !== WOMEN || match[0].FinMatchNo < 16
      return match.map(({ FinMatchNo, FinAthlete }) => ({
        matchNo: FinMatchNo,
        athlete: FinAthlete,
        ...(hasLeft && FinAthlete === out ? { irm: 10 } : { irm: 0, arrows: FinAthlete === better ? WIN : LOSS }),
      }))
    }
    // Swaps the two results but leaves match numbers and athletes in place, like a scorer who
    // writes each score on the wrong side.
    const mixedUp = (sides: ReturnType<typeof truth>) =>
      sides.map(({ matchNo, athlete }, side) => ({ ...sides[1 - side]!, matchNo, athlete }))

    /** Each looks at the bracket, then enters or corrects a share of what is not there yet, until all is. */
    async function score(scorers: number, leave?: () => Promise<unknown>) {
      const seen = new Set<string>()
      // Ends only when a look finds nothing due, so a bracket that never settles would run into
      // the test's timeout.
      for (let round = 0; ; round++) {
        const brackets = [...shownBrackets(await store.detail(1, WOMEN))]
        const due = brackets.flatMap(([code, state]) =>
          STANDARD_PHASES.toReversed()
            .flatMap((phase) => matchesOf(state, phase))
            .filter((match) => match.every((side) => side.FinAthlete))
            .filter((match) => !holds(state, match, { sides: truth(code, match) }))
            .map((match) => ({ code, match, was: entryOf(state, match) })),
        )
        if (!due.length) return
        // Deals the matches out in turn: with four scorers, scorer 1 gets those at positions 1, 5,
        // 9 and so on. No two scorers have the same match in one round.
        const shares = Array.from({ length: scorers }, (_, scorer) => due.filter((_, at) => at % scorers === scorer))
        const entering = shares.map(async (share, scorer) => {
          for (const { code, match, was } of share) {
            const matchNo = match[0].FinMatchNo
            // Only the second scorer errs, and only on a match that nobody has entered before, so
            // the next look finds it due again and corrects it. With a single scorer there is no
            // index 1 and thus no mistake.
            const isWrong = scorer === 1 && !seen.has(code + matchNo)
            seen.add(code + matchNo)
            const sides = truth(code, match)
            await store
              .enterMatch(1, code, matchNo, { sides: isWrong ? mixedUp(sides) : sides, was })
              .catch((error) => {
                // A correction has brought somebody else, or a bye; the next look tells.
                if (!['SCORE_CHANGED', 'MATCH_BYE'].includes(error.code)) throw error
              })
          }
        })
        // The withdrawal runs alongside the entries of the second round. In other rounds the
        // expression is false, which `Promise.all` accepts as a plain value.
        await Promise.all([...entering, round === 1 && leave?.()])
      }
    }
    const ranks = async () => (await store.detail(1, WOMEN)).entrants.map(({ id, finalRank }) => [id, finalRank])

    const { entrants } = await store.shootOff(1, WOMEN)
    out = entrants[4]!.id
    await score(1)
    const oneByOne = await ranks()
    expect(oneByOne.map(([, rank]) => rank!).sort((a, b) => a - b)).toEqual([...Array(21).keys()].slice(1))

    // The second run needs the same draw as the first, which is why the withdrawal is stored only
    // while it is under way.
    await store.reset(1, WOMEN)
    await store.shootOff(1, WOMEN)
    await score(4, () =>
      recomputeAfter(db, 1, (db) => db.transaction([updateRows('Entries', { EnIndFEvent: 0 }, { EnId: out })])),
    )
    expect(await ranks()).toEqual(oneByOne)
  })

  test('teams play for every place, known to Ianseo in each event that they come into', async () => {
    // Number 1 is already taken by the competition that is inserted before each test.
    const competition = createCompetition({ tournamentId: 2, archers: 120 })
    const event = competition.Events.find(({ EvTeamEvent }) => EvTeamEvent)!
    const below = classificationEvents(event, 8, [])
    competition.Events.push(...below)
    // Equal scores leave the teams tied, so the draw has to be given an order for them.
    for (const row of competition.Qualifications) Object.assign(row, { QuScore: 600, QuGold: 9, QuXnine: 3 })
    await insertCompetition(db, competition)
    const teams = createBracketStore(db, { team: true })
    const knownBelow = () => db.query('SELECT * FROM Teams WHERE TeEvent = ?', [below[0]!.EvCode])

    const { pendingTies } = await teams.detail(2, event.EvCode)
    // Settles every tie in the order in which its ids were listed, keyed by the rank they share.
    const order = Object.fromEntries(pendingTies.map(({ rank, ids }) => [rank, ids]))
    const drawn = await teams.shootOff(2, event.EvCode, { order, archers: false })
    expect(drawn.entrants[0]).toMatchObject({ rank: 1, members: [{}, {}, {}] })
    expect(drawn.entrants[0]).not.toHaveProperty('archers')
    // The main event comes first, as its losers are the teams of the events below. The second side
    // wins each match here, 5 to 0.
    for (const { EvCode, EvFinalFirstPhase } of [event, ...below]) {
      for (let matchNo = 4 * EvFinalFirstPhase - 2; matchNo >= 0; matchNo -= 2) {
        await teams.enterMatch(2, EvCode, matchNo, {
          mode: 'result',
          sides: [0, 1].map((side) => ({ matchNo: matchNo + side, score: 5 * side })),
        })
      }
    }
    const { entrants } = await teams.detail(2, event.EvCode)
    expect(entrants.map(({ finalRank }) => finalRank).sort((a, b) => a - b)).toEqual(
      entrants.map((_, index) => index + 1),
    )
    expect(entrants[0]!.archers!.filter(({ counted }) => counted)).toHaveLength(3)
    // Saving copies a team's main row into a classification event once it stands in a match there,
    // so four rows mean that four teams came into this one. The reset below must remove them
    // again.
    expect(await knownBelow()).toHaveLength(4)
    // Their shoot-off may be what was typed wrongly.
    expect((await teams.reset(2, event.EvCode)).pendingTies).toEqual(pendingTies)
    expect(await knownBelow()).toEqual([])
  })
})

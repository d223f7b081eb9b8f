import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { updateRows } from '../../db/statements'
import { recomputeAfter } from '../ranking/qualification-ranking.store'
import { classificationEvents } from '../rules/classification-events'
import { matchAt } from './bracket'
import { createBracketStore } from './bracket.store'
import type { BracketDetail } from './bracket-detail'
import { entryOf } from './match-entry'
import { shownBrackets } from './shown-brackets'

const WOMEN = 'CLS1F'

describe.each(DIALECTS)('the brackets of a competition on %s', (dialect) => {
  const db = useDatabase(dialect)
  const store = createBracketStore(db)

  /** Enters all matches of a bracket; the first side wins each. */
  async function play(code: string, firstPhase: number): Promise<BracketDetail | undefined> {
    let detail: BracketDetail | undefined
    for (let matchNo = 4 * firstPhase - 2; matchNo >= 0; matchNo -= 2) {
      const sides = ['LLLLLLLLL', 'JJJJJJJJJ'].map((arrows, side) => ({ matchNo: matchNo + side, arrows }))
      detail = await store.enterMatch(1, code, matchNo, { sides })
    }
    return detail
  }

  /** Twenty women, of whom sixteen qualify and play for every place. */
  beforeEach(async () => {
    const competition = createCompetition({ archers: 40 })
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
    for (const { event } of played!.classification) await play(event.EvCode, event.EvFinalFirstPhase)
    const { entrants } = await store.detail(1, WOMEN)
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
    const was = entryOf(state, matchAt(state, 16)!)
    const entry = { sides: sidesOf(16, 'LLL', 'JJJ'), was }
    await store.enterMatch(1, WOMEN, 16, entry)
    // It comes again when its answer was lost.
    await store.enterMatch(1, WOMEN, 16, entry)
    const late = store.enterMatch(1, WOMEN, 16, { sides: sidesOf(16, 'III', 'JJJ'), was })
    const stored = { mode: 'arrows', sides: sidesOf(16, 'LLL', 'JJJ') }
    await expect(late).rejects.toMatchObject({ code: 'SCORE_CHANGED', status: 409, stored })
    const refused = await late.catch((error) => error)
    await store.enterMatch(1, WOMEN, 16, { sides: sidesOf(16, WIN, LOSS), was: refused.stored })

    // Another archer has come meanwhile.
    const [first] = entryOf(state, matchAt(state, 8)!).sides
    const other = { sides: [{ matchNo: 8, arrows: 'LLL' }], was: { sides: [first!] } }
    await expect(store.enterMatch(1, WOMEN, 8, other)).rejects.toMatchObject({ code: 'SCORE_CHANGED' })
  })

  test('nobody draws, resizes or resets over matches that he has not heard of', async () => {
    await expect(store.enterMatch(1, WOMEN, 16, { sides: [] })).rejects.toMatchObject({ code: 'BRACKET_NOT_READY' })
    await store.shootOff(1, WOMEN)
    const { shotMatches } = await store.enterMatch(1, WOMEN, 16, { sides: sidesOf(16, WIN, LOSS) })
    await store.enterMatch(1, WOMEN, 18, { sides: sidesOf(18, WIN, LOSS) })
    const refusal = { code: 'MATCHES_SHOT', stored: { shotMatches: 2 } }
    await expect(store.shootOff(1, WOMEN, { shotMatches })).rejects.toMatchObject(refusal)
    await expect(store.reset(1, WOMEN, { shotMatches })).rejects.toMatchObject(refusal)
    await expect(store.setPhase(1, WOMEN, { phase: 4, shotMatches })).rejects.toMatchObject(refusal)

    const smaller = await store.setPhase(1, WOMEN, { phase: 4, shotMatches: 2 })
    expect(smaller).toMatchObject({ event: { EvNumQualified: 8, EvShootOff: 0 }, shotMatches: 0 })
    expect(smaller.finals).toHaveLength(16)
    await expect(store.setPhase(1, WOMEN, { phase: 12 })).rejects.toMatchObject({ status: 400 })
    // Whoever did not qualify plays in the levels that the smaller bracket leaves.
    const drawn = await store.shootOff(1, WOMEN)
    expect(drawn.classification.map(({ from, isLevel, finals }) => [from, isLevel, finals.length])).toEqual([
      ...[
        [5, false, 0],
        [9, true, 8],
        [13, false, 0],
      ],
    ])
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
    const seen = async () => {
      const { rankingChanged, entrants } = await store.detail(1, WOMEN)
      return [rankingChanged, entrants[1]!.id === second!.id, entrants[1]!.withdrawn]
    }
    await correct(best!.score + 1)
    expect(await seen()).toEqual([true, true, false])
    await correct(second!.score)
    expect(await seen()).toEqual([false, true, false])
    const leave = updateRows('Entries', { EnIndFEvent: 0 }, { EnId: second!.id })
    await recomputeAfter(db, 1, (db) => db.transaction([leave]))
    expect(await seen()).toEqual([true, true, true])
  })

  test('matches saved at the same moment, and corrected while the next are shot, end as if entered one by one', async () => {
    const order = [16, 8, 4, 2]
    const matches = order.map((slots) => Array.from({ length: slots / 2 }, (_, index) => slots + 2 * index))
    const results = new Map<number, string[]>()
    const enter = (matchNo: number, ...arrows: string[]) => {
      results.set(matchNo, arrows)
      return store.enterMatch(1, WOMEN, matchNo, { sides: sidesOf(matchNo, ...arrows) })
    }
    const ranks = async () => (await store.detail(1, WOMEN)).entrants.map(({ id, finalRank }) => [id, finalRank])

    await store.shootOff(1, WOMEN)
    for (const [round, slots] of matches.entries()) {
      // In each second match of the round before, the sides were mixed up.
      const corrected = (matches[round - 1] ?? []).filter((matchNo) => matchNo % 4)
      await Promise.all([
        ...slots.map((matchNo) => enter(matchNo, WIN, `${LOSS.slice(1)}${'ABCDEFGHI'[matchNo % 9]}`)),
        ...corrected.map((matchNo) => enter(matchNo, ...results.get(matchNo)!.toReversed())),
      ])
    }
    await enter(0, LOSS, WIN)
    const atOnce = await ranks()

    await store.reset(1, WOMEN)
    await store.shootOff(1, WOMEN)
    for (const [matchNo, arrows] of [...results].sort(([a], [b]) => b - a)) await enter(matchNo, ...arrows)
    expect(await ranks()).toEqual(atOnce)
    expect(atOnce.filter(([, rank]) => rank! > 0 && rank! < 5)).toHaveLength(4)
  })

  test('teams play for every place, known to Ianseo in each event that they come into', async () => {
    const competition = createCompetition({ tournamentId: 2, archers: 120 })
    const event = competition.Events.find(({ EvTeamEvent }) => EvTeamEvent)!
    const below = classificationEvents(event, 8, [])
    competition.Events.push(...below)
    await insertCompetition(db, competition)
    const teams = createBracketStore(db, { team: true })
    const knownBelow = () => db.query('SELECT * FROM Teams WHERE TeEvent = ?', [below[0]!.EvCode])

    const { pendingTies } = await teams.detail(2, event.EvCode)
    const order = Object.fromEntries(pendingTies.map(({ rank, ids }) => [rank, ids]))
    const drawn = await teams.shootOff(2, event.EvCode, { order, archers: false })
    expect(drawn.entrants[0]).toMatchObject({ rank: 1, members: [{}, {}, {}] })
    expect(drawn.entrants[0]).not.toHaveProperty('archers')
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
    expect(await knownBelow()).toHaveLength(4)
    await teams.reset(2, event.EvCode)
    expect(await knownBelow()).toEqual([])
  })
})

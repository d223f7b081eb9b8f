import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { classificationEvents } from '../rules/classification-events'
import { createBracketStore } from './bracket.store'
import type { BracketDetail } from './bracket-detail'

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
})

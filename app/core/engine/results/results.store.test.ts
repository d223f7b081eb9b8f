/*
 * Runs the store's saves against each database dialect while several of them compete for the same
 * competition. One test has overlapping typists fill cards end by end, the other slips a lock in
 * between saves. Both then read the scores back and check that the ranks fit what was stored.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { createRandom, shoot } from '../../../../tests/support/shooting'
import { isCoded } from '../../errors'
import { createLocksStore } from '../locks/locks.store'
import { loadCompetition } from '../ranking/qualification-ranking.store'
import { rerank } from '../ranking/reranking'
import { placeArrows } from '../scoring/placed-arrows'
import { createResultsStore } from './results.store'

const QUALIFICATION = 1

describe.each(DIALECTS)('scores on %s', (dialect) => {
  const db = useDatabase(dialect)
  // No edition is passed, so these tests run with the desktop settings.
  const store = createResultsStore(db)
  beforeEach(() => insertCompetition(db, createCompetition({ arrows: 0 })))

  const ranksAreRight = async () => expect(rerank((await loadCompetition(db, 1))!)).toEqual([])

  test('three people type the same cards at once, end by end, and every arrow is stored once', async () => {
    const random = createRandom(3)
    const cards = new Map(Array.from({ length: 8 }, (_, index) => [10_001 + index, shoot(random, 2, 18)]))
    const typeEnds = async (ends: readonly number[]) => {
      for (const [QuId, card] of cards) {
        for (const end of ends) {
          const places = [1, 2, 3, 4, 5, 6].map((arrow) => 6 * end + arrow)
          const all = placeArrows(card)
          const arrows = Object.fromEntries(places.map((place) => [place, all[place]!]))
          // The sender claims to have seen these places empty. Whichever save of the second end
          // comes later finds its own arrows there already, and it must still succeed, because one
          // rejection fails the whole Promise.all.
          const was = { arrows: Object.fromEntries(places.map((place) => [place, ''])) }
          await store.setArrowString(1, { QuId, serie: 1, arrows, was })
        }
      }
    }
    // The second end is typed twice.
    await Promise.all([typeEnds([0, 1]), typeEnds([1]), typeEnds([2])])
    const stored = new Map((await store.scores(1)).map((row) => [row.QuId, row.QuD1Arrowstring]))
    expect(new Map([...cards.keys()].map((id) => [id, stored.get(id)]))).toEqual(cards)
    await ranksAreRight()
  })

  test('a save that waited behind a lock is refused', async () => {
    const setLock = () => createLocksStore(db).setLock(1, { phase: QUALIFICATION, locked: true })
    const saves = [1, 2, 3, 4, 5, 6].map((number) => ({ QuId: 10_000 + number, QuD1Score: 200 + number }))
    const save = (change: (typeof saves)[number]) => store.set(1, change)
    // The last three saves start after the lock, so they must fail; the first three may fail too
    // if the lock overtakes them.
    const outcomes = await Promise.allSettled([...saves.slice(0, 3).map(save), setLock(), ...saves.slice(3).map(save)])
    const refused = outcomes.filter((outcome) => outcome.status === 'rejected')
    expect(refused.length).toBeGreaterThanOrEqual(3)
    expect(refused.every(({ reason }) => isCoded(reason, 'LOCKED'))).toBe(true)
    // The competition starts without arrows, so a score other than 0 can only come from an
    // accepted save: 3 refusals leave 3 such rows.
    const shot = (await store.scores(1)).filter(({ QuD1Score }) => QuD1Score)
    expect(shot).toHaveLength(saves.length - refused.length)
    await ranksAreRight()
  })
})

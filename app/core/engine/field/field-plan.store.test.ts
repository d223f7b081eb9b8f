/*
 * Tests the field plan store against real databases, in each dialect anew. The first test lets
 * several workers change the same field at once and compares what is stored with what the accepted
 * moves add up to. The others cover which distances an archer is listed with, and that a lock is
 * noticed by the store itself.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { rowOf } from '../../db/rows'
import { DistanceInformation } from '../../db/schema/competition'
import { insertRow, updateRows } from '../../db/statements'
import { isCoded } from '../../errors'
import { phaseNamed } from '../locks/locks'
import { createLocksStore } from '../locks/locks.store'
import { placeAutomatically } from './automatic-placement'
import type { Board, Move } from './board'
import { createFieldPlanStore } from './field-plan.store'

const LETTERS = 'ABCD'

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)
  // 40 archers fill 10 targets with 4 letters each, so a move to another place meets somebody who
  // stands there.
  beforeEach(() => insertCompetition(db, createCompetition({ archers: 40, arrows: 0 })))

  test('of people who place at once, nobody takes a place that he did not see taken', async () => {
    const store = createFieldPlanStore(db)
    /** What each archer was told last: the places that the moves of all, as far as they were stored, come to. */
    const told = new Map<number, string>()
    const tell = ({ QuId, QuTarget, QuLetter }: Omit<Move, 'was'>) => told.set(QuId, `${QuTarget}${QuLetter}`)
    const start = await store.board(1)
    start.archers.forEach(tell)

    // Places are noted down after the store has accepted them; a refused attempt leaves `told` as
    // it was. An error other than `FIELD_CHANGED` fails the test.
    async function attempt({ session }: Board, moves: Move[]) {
      try {
        await store.placeArchers(1, { session, moves })
        moves.forEach(tell)
        return true
      } catch (error) {
        if (!isCoded(error, 'FIELD_CHANGED')) throw error
        return false
      }
    }

    /** Sends each archer to a place of his own choice, in exchange with whoever is seen there. */
    async function work(step: number) {
      let refusals = 0
      for (let turn = 0; turn < 12; turn++) {
        const board = await store.board(1)
        const archer = board.archers[(turn * step) % board.archers.length]!
        // With step 7, turn 3 picks the archer at index 21 and sends him to target 1 + 21 % 10 =
        // 2, letter D.
        const to = { QuTarget: 1 + ((turn * step) % 10), QuLetter: LETTERS[turn % 4]! }
        const holder = board.archers.find((other) => other.QuTarget === to.QuTarget && other.QuLetter === to.QuLetter)
        if (holder === archer) continue
        const moves = [{ QuId: archer.QuId, ...to, was: archer }]
        // The holder gets the archer's place in the same request, so both move or neither does,
        // and nobody is left without a place.
        if (holder) moves.push({ QuId: holder.QuId, QuTarget: archer.QuTarget, QuLetter: archer.QuLetter, was: holder })
        if (!(await attempt(board, moves))) refusals++
      }
      return refusals
    }

    async function workAutomatically() {
      // Has no limit of its own, but the other workers stop after 12 turns, and then nobody is
      // left to get in its way.
      for (let refusals = 0; ; refusals++) {
        const board = await store.board(1)
        const places = placeAutomatically(1, board, 'team')
        const moves = board.archers.map((was) => ({ QuId: was.QuId, ...places.get(was.QuId)!, was }))
        if (await attempt(board, moves)) return refusals
      }
    }

    const refusals = await Promise.all([work(7), work(11), work(13), workAutomatically()])
    const { archers } = await store.board(1)
    const standing = archers.map(({ QuId, QuTarget, QuLetter }) => [QuId, `${QuTarget}${QuLetter}`] as const)
    // A move that was accepted and then overwritten by somebody who had not seen it would show up
    // as a difference here.
    expect(new Map(standing)).toEqual(told)
    expect(new Set(standing.map(([, place]) => place)).size).toBe(40)
    // Otherwise nobody has got in anybody's way.
    expect(refusals.some(Boolean)).toBe(true)
  })

  test('an archer has all distances that the competition shoots, and no former ones', async () => {
    await db.transaction([
      updateRows('TournamentDistances', { TdDist2: 60, TdDist3: 50 }, { TdTournament: 1 }),
      insertRow(
        'DistanceInformation',
        rowOf(DistanceInformation, { DiTournament: 1, DiSession: 1, DiDistance: 3, DiType: 'Q' }),
      ),
    ])
    const distances = async () => {
      const [archer] = (await createFieldPlanStore(db).board(1)).archers
      return [archer!.EvDistance, ...archer!.furtherDistances]
    }
    // The third distance has its length and its information by now, yet it is not listed until a
    // score is stored for it.
    expect(await distances()).toEqual(['70', '60'])
    await db.execute('UPDATE Qualifications SET QuD3Score = 9 WHERE QuId = 10001')
    expect(await distances()).toEqual(['70', '60', '50'])
  })

  test('what was locked after a request was let in is refused all the same', async () => {
    const { placeArchers, setBlocked, assign } = createFieldPlanStore(db)
    await createLocksStore(db).setLock(1, { phase: phaseNamed('participant'), locked: true })
    const locked = { code: 'LOCKED' }
    // Even without moves this is refused, as the lock is checked before anything else is read.
    await expect(placeArchers(1, { session: 1, moves: [] })).rejects.toMatchObject(locked)
    await expect(setBlocked(1, { session: 1, target: 1, letter: 'A', label: '' })).rejects.toMatchObject(locked)
    await expect(assign(1, { qualificationId: 10_001, session: 1 })).rejects.toMatchObject(locked)
  })
})

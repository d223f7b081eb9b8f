/*
 * Names the winners of matches by hand, on one bracket whose state carries over from call to call,
 * and checks which slots both sides reach and when such a decision is refused.
 */
import { expect, test } from 'vitest'
import { drawnBracketOf, playRound } from '../../../../tests/support/brackets'
import { propagateResult } from './propagation'

test('a match that a judge gives to a side tells who went where', () => {
  const state = drawnBracketOf(4, 7, { places: 8 })
  const eventCode = state.below[0]!.event.EvCode
  expect(propagateResult(state, 11, 11)).toEqual({
    propagated: true,
    phase: 4,
    pairBase: 10,
    winnerMatchNo: 11,
    loserMatchNo: 10,
    nextMatchNo: 5,
    updates: [
      { role: 'winner', fromMatchNo: 11, toMatchNo: 5, updated: true },
      { role: 'loser-child-event', eventCode, fromMatchNo: 10, toMatchNo: 5, updated: true },
    ],
  })
  // Seven archers leave slot 9 empty, so the draw has already moved the archer of slot 8 on:
  // nothing is updated, and no move is listed for a loser.
  expect(propagateResult(state, 8, 8)).toMatchObject({ updates: [{ role: 'winner', updated: false }] })
  playRound(state, 4)
  expect(propagateResult(state, 4, 5)).toMatchObject({
    nextMatchNo: 0,
    updates: [{ toMatchNo: 0 }, { role: 'loser', fromMatchNo: 4, toMatchNo: 2 }],
  })
  expect(propagateResult(state, 0, 0)).toMatchObject({ propagated: false, reason: 'final-or-no-next-phase' })
  expect(propagateResult(state, 8, 9)).toMatchObject({ propagated: false, reason: 'winner-has-no-participant' })
})

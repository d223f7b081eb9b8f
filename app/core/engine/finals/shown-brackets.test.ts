/*
 * Checks which later matches would change hands if a result were corrected, in a main bracket and
 * in the one below it.
 */
import { expect, test } from 'vitest'
import { drawnBracketOf, playRound } from '../../../../tests/support/brackets'
import { handedOver } from './shown-brackets'

test('a correction names the later matches that another archer would take over, and changes none', () => {
  const state = drawnBracketOf(8, 16, { places: 8 })
  for (const phase of [8, 4]) playRound(state, phase)
  playRound(state.below[0]!, 2)
  // Entering a match changes its state, so this snapshot proves that only a copy was touched.
  const before = structuredClone(state)
  const sides = [{ arrows: 'JJJJJJJJJ' }, { arrows: 'LLLLLLLLL' }]
  const enter = (matchNo: number, entered: typeof sides) =>
    handedOver(state, matchNo, { sides: entered.map((side, index) => ({ matchNo: matchNo + index, ...side })) })

  const code = state.below[0]!.event.EvCode
  // The old winner 101 now loses and drops into the lower bracket, in place of 108.
  expect(enter(8, sides)).toEqual([{ code, matchNo: 4, leaves: 108, comes: 101 }])
  expect(enter(16, sides)).toEqual([{ code: 'MAIN', matchNo: 8, leaves: 101, comes: 116 }])
  // Three arrows a side decide nothing yet, so the place becomes empty.
  expect(enter(16, [{ arrows: 'LLL' }, { arrows: 'JJJ' }])).toMatchObject([{ matchNo: 8, comes: 0 }])
  expect(enter(16, sides.toReversed())).toEqual([])
  expect(state).toEqual(before)
})

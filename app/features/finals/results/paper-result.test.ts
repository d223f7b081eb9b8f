/*
 * Checks that two typed final scores become a match with the right winner, and that reading the
 * stored match back gives the same entry. The cases of the first test draw a bracket, type into
 * the draft from `paperResult`, turn it into an entry with `entryFor` and store it with
 * `enterMatch`. The second test follows the answers to scores that are missing, impossible or
 * level.
 */
import { expect, test } from 'vitest'
import { drawnBracketOf, enterSides } from '../../../../tests/support/brackets'
import { matchAt, winnerOf } from '../../../core/engine/finals/bracket'
import { enterMatch } from '../../../core/engine/finals/match-entry'
import { entryFor, paperResult } from './paper-result'

/**
 * Values of EvMatchMode: with 1 the score stands in FinSetScore, with 0 in FinScore.
 */
const SETS = 1
const TOTAL = 0

test.each([
  ['the better score wins', SETS, ['6', '2'], undefined, 0, [6, 2]],
  ['a lead of one point comes from a shoot-off', SETS, ['5', '6'], undefined, 1, [5, 6]],
  ['so does the point of whoever wins one after 5–5', SETS, ['5', '5'], 0, 0, [6, 5]],
  ['totals stay level', TOTAL, ['140', '140'], 1, 1, [140, 140]],
] as const)('%s', (_name, EvMatchMode, [a, b], shootOff, winner, scores) => {
  const state = drawnBracketOf(2, 4, { event: { EvMatchMode } })
  const match = matchAt(state, 4)!
  const entry = entryFor(state, match, { ...paperResult(state, match), scores: [a, b], shootOff }, 10)
  if (typeof entry === 'string') throw new Error(entry)
  enterMatch(state, 4, entry)
  expect(winnerOf(match)).toBe(match[winner])
  expect(match.map((side) => (EvMatchMode ? side.FinSetScore : side.FinScore))).toEqual(scores)
  expect(match.map(({ FinConfirmed }) => FinConfirmed)).toEqual([1, 1])
  // What is shown of it again says the same.
  expect(entryFor(state, match, paperResult(state, match), 10)).toEqual(entry)
})

test('asks for what is missing, and shows what was shot', () => {
  const state = drawnBracketOf(2, 4)
  const match = matchAt(state, 4)!
  const typed = paperResult(state, match)
  expect(typed.scores).toEqual(['', ''])
  expect(entryFor(state, match, typed, 10)).toBe('score')
  // 3–1 cannot end this match, whereas 5–5 can and only lacks who won the shoot-off.
  expect(entryFor(state, match, { ...typed, scores: ['3', '1'] }, 10)).toBe('possible')
  expect(entryFor(state, match, { ...typed, scores: ['5', '5'] }, 10)).toBe('shootOff')
  // Arrows are enough for a result: the draft then shows the set points they give.
  enterSides(state, 4, [{ arrows: 'LLLLLLLLL' }, { arrows: 'JJJJJJJJJ' }])
  expect(paperResult(state, match).scores).toEqual(['6', '0'])
})

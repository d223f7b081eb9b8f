/*
 * Pins the numbers of the bracket rounds: what each start phase leads to, which rounds follow, how
 * they are called and how they are packed into a mask.
 */
import { expect, test } from 'vitest'
import {
  decodeAthTarget,
  encodeAthTarget,
  namePhase,
  nextPhase,
  numMatchesByPhase,
  numQualifiedByPhase,
  phaseLadder,
  savedInPhase,
  selectableStartPhases,
  valueFirstPhase,
} from './phases'

test.each([
  [64, 128, 64, 64, 0, 32],
  [48, 104, 48, 64, 8, 24],
  [24, 56, 24, 32, 8, 16],
  [16, 32, 16, 16, 0, 8],
  [14, 28, 12, 16, 4, 8],
  [12, 24, 8, 16, 8, 8],
  [7, 14, 6, 8, 2, 4],
  [2, 4, 2, 2, 0, 0],
  [1, 2, 1, 1, 0, -1],
  [0, 0, 0, 0, 0, -1],
])('a start at %i takes %i, plays %i matches on phase %i and saves %i; %i follows', (phase, ...expected) => {
  const values = [numQualifiedByPhase, numMatchesByPhase, valueFirstPhase, savedInPhase, nextPhase]
  expect(values.map((value) => value(phase))).toEqual(expected)
})

test('every offered bracket is played on real rounds down to the gold match', () => {
  const ladder = [64, 32, 16, 8, 4, 2, 0]
  for (const start of selectableStartPhases()) {
    // A partial start enters the ladder at its level: 48 is played on the slots of 64, so it runs
    // through the same rounds as 64.
    expect(phaseLadder(start)).toEqual(ladder.slice(ladder.indexOf(valueFirstPhase(start))))
  }
  expect(phaseLadder(1)).toEqual([1])
  expect(phaseLadder(0)).toEqual([0])
})

test.each([
  [48, 64, 48],
  [48, 32, 24],
  [48, 16, 16],
  [24, 32, 24],
  [16, 32, 32],
  [14, 16, 14],
  [12, 16, 12],
  [12, 8, 8],
  [7, 8, 7],
  [24, 1, 1],
])('in a bracket from %i, phase %i is called %i', (start, phase, name) => {
  // From 48 the rounds are 48, 24, 16 and so on, and 24 is played on phase 32. The bronze match is
  // not among them, so 1 keeps its own number.
  expect(namePhase(start, phase)).toBe(name)
})

test('archers a target travel in one mask', () => {
  expect(encodeAthTarget({ 0: 2 })).toBe(1)
  // Only a phase with two archers sets its bit, which is twice the phase: 32 gives 64, and 16 with
  // one archer adds nothing.
  expect(encodeAthTarget({ 32: 2, 16: 1 })).toBe(64)
  expect(encodeAthTarget({ 4: 2, 2: 2 })).toBe(12)
  expect(decodeAthTarget(12, [4, 2, 0])).toEqual({ 4: 2, 2: 2, 0: 1 })
})

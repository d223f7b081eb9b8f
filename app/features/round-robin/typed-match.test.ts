/*
 * Checks isStored and isOvertaken side by side, in all four combinations of their answers.
 */
import { expect, test } from 'vitest'
import type { PoolMatch } from '../../core/engine/round-robin/round-robin.reads'
import { isOvertaken, isStored, storedMatch } from './typed-match'

/**
 * Each argument is the ends of one side. The cast covers for the match fields left out, which
 * these functions do not need.
 */
const matchOf = (...ends: number[][]) =>
  ({ sides: ends.map((ends, matchNo) => ({ matchNo, ends, irm: 0, notes: '', teamName: '' })) }) as unknown as PoolMatch

test.each([
  ['a first end', [['54', ''], []], [[], []], { isStored: false, isOvertaken: false }],
  ['what was taken back', [['', ''], ['']], [[], []], { isStored: true, isOvertaken: false }],
  ['what a colleague has stored, too', [['54', ''], ['50']], [[54], [50]], { isStored: true, isOvertaken: true }],
  ['what a colleague has stored otherwise', [['54'], ['50']], [[54], [51]], { isStored: false, isOvertaken: true }],
])('knows %s', (_name, [one, other], ends, expected) => {
  // Typing starts from a match without ends, so any stored end counts as overtaking it.
  const typed = { ...storedMatch(matchOf([], [])), ends: [one!, other!] as [string[], string[]] }
  const match = matchOf(...ends)
  expect({ isStored: isStored(typed, match), isOvertaken: isOvertaken(typed, match) }).toEqual(expected)
})

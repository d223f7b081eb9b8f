/*
 * Checks the generated bracket slots: the seeding of a phase, the unbroken match numbers, and the
 * byes.
 */
import { expect, test } from 'vitest'
import { grids } from './brackets'

const positions = (phase: number, column: 'GrPosition' | 'GrPosition2') =>
  grids.filter((slot) => slot.GrPhase === phase).map((slot) => slot[column])

test('sets the best as far apart as the bracket allows', () => {
  expect(positions(0, 'GrPosition')).toEqual([1, 2])
  expect(positions(1, 'GrPosition')).toEqual([4, 3])
  expect(positions(8, 'GrPosition')).toEqual([1, 16, 9, 8, 5, 12, 13, 4, 3, 14, 11, 6, 7, 10, 15, 2])
  // The phases have 2, 2, 4, 8, 16, 32, 64 and 128 slots, which makes 256.
  expect(grids.map((slot) => slot.GrMatchNo)).toEqual(Array.from({ length: 256 }, (_, matchNo) => matchNo))
})

test('gives byes to the ranks that a larger bracket leaves over', () => {
  const ranks = (phase: number) =>
    positions(phase, 'GrPosition2')
      .filter(Boolean)
      .sort((a, b) => a - b)
  const upTo = (last: number) => Array.from({ length: last }, (_, index) => index + 1)
  expect(ranks(16)).toEqual(upTo(24))
  expect(ranks(32)).toEqual(upTo(56))
  // Ranks up to 56 stay, 57 to 72 become byes, and 73 to 120 move down by 16 to 57 to 104.
  expect(ranks(64)).toEqual(upTo(104))
  // Phase 16 starts at match 32, so 33 is its second slot, opposite rank 1.
  expect(grids[33]).toMatchObject({ GrPosition: 32, GrPosition2: 0 })
})

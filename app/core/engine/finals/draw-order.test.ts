import { expect, test } from 'vitest'
import { isReordered, type Seeded } from './draw-order'

/** Two go through; the second and the third had the same score, and an arrow each decided between them. */
const drawn = (fourth: number) =>
  [620, 600, 600, fourth].map((score, index): Seeded => {
    const isTied = score === 600 && index < 3
    return {
      score,
      gold: index,
      xnine: 0,
      hits: 72,
      rank: index + 1,
      so: isTied ? 2 : 0,
      isGone: false,
      isPlaced: index < 2,
    }
  })

test.each([
  ['everybody stands as drawn', 590, false],
  ['somebody behind the lost shoot-off has come past the cut', 610, true],
])('%s', (_, fourth, expected) => {
  expect(isReordered(drawn(fourth), { first: 1, last: 2, isRunning: false })).toBe(expected)
})

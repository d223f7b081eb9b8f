/*
 * Checks leastScore on three sets of letters: indoors 18 × 10 + 4 × 9 = 216, in the field 18 × 5 =
 * 90.
 */
import { expect, test } from 'vitest'
import { leastScore } from './distance-rules'

test.each([
  ['outdoors, an X is one of the tens', { gold: 'KL', xnine: 'K' }, 180],
  ['indoors, nines stand beside the tens', { gold: 'L', xnine: 'J' }, 216],
  ['in the field, an X may be a 5 or a 6', { gold: 'FG', xnine: 'G' }, 90],
])('18 golds and 4 X/9: %s', (_name, letters, least) => {
  expect(leastScore(18, 4, letters)).toBe(least)
})

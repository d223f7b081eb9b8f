// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { ageBand, shortError } from './set-details'

// One row for each result: a closed band, an open end, and no limit at all.
test.each([
  [13, 14, '13–14'],
  [21, 100, '21+'],
  [1, 100, ''],
])('a class from %i to %i is for the ages %j', (from, to, band) => {
  expect(ageBand({ from, to })).toBe(band)
})

// The first has a path to cut off before the error number; the second has no number and stays
// whole.
test.each([
  ['<b>/var/Fun.php</b>\n  Error 1062: Duplicate <i>entry</i>', 'Error 1062: Duplicate entry'],
  ['<p>No answer</p>', 'No answer'],
])('of the failure %j remains %j', (error, short) => {
  expect(shortError(error)).toBe(short)
})

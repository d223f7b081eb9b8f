/*
 * Checks formatTime on zero, negative and signed times, and on rounding that carries: 59.96 gives
 * 1:00.0, not 0:60.0.
 */
import { expect, test } from 'vitest'
import { formatTime } from './times'

test.each([
  [0, {}, ''],
  [5, {}, '0:05.0'],
  [-9, {}, '-0:09.0'],
  [59.96, {}, '1:00.0'],
  [382.1, {}, '6:22.1'],
  [3599.96, {}, '1:00:00.0'],
  [3723, {}, '1:02:03.0'],
  [45, { decimals: 0 }, '0:45'],
  [90, { sign: true }, '+1:30.0'],
])('%f seconds with %j', (seconds, style, text) => {
  expect(formatTime(seconds, style)).toBe(text)
})

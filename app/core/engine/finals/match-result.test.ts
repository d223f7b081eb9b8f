/*
 * Keeps from each list the results that `isPossible` accepts at ten points an arrow: the first
 * list must come back whole, the second empty.
 */
import { expect, test } from 'vitest'
import { isPossible } from './match-result'

const SETS = { ends: 5, arrows: 3, so: 1, winAt: 6, maxArrows: 15 }
/**
 * With `winAt` at 0 only the ceiling counts: 5 * 3 * 10 = 150, so 151 is impossible.
 */
const TOTAL = { ...SETS, winAt: 0 }

test.each([
  ['sets', SETS, '6-0 0-6 6-2 6-4 7-1 7-3 5-5 6-5', '3-1 4-4 6-1 6-3 7-5 8-0 60-4 5-4 6-6'],
  ['team sets', { ...SETS, ends: 4, winAt: 5 }, '5-1 5-3 6-0 6-2 4-4 5-4', '5-5 6-4 4-2'],
  ['a total', TOTAL, '150-0 141-141', '151-140 1410-139'],
])('how a match can end: %s', (_name, format, possible, impossible) => {
  const read = (results: string) =>
    results.split(' ').filter((one) => isPossible(format, 10, one.split('-').map(Number)))
  expect([read(possible).join(' '), read(impossible)]).toEqual([possible, []])
})

/*
 * Checks that zone counts turned into sums by computeScore can be got back from those sums by
 * zonesFromColumns, and that impossible sums are refused.
 */
import { expect, test } from 'vitest'
import { computeScore, type TopZone, topZone, zonesFromColumns } from './beursault'

// The third case reads 3.7 as 3, -2 as 0, '5' as 5 and 'many' as 0, so 4 * 3 + 2 * 5 gives 22
// points.
test.each<[string, TopZone, Record<number, unknown>, object]>([
  ['a Beursault', 4, { 4: 2, 3: 3, 2: 5, 1: 4 }, { honours: 14, points: 31, gold: 2, xnine: 3, valid: true }],
  ['a Bouquet', 3, { 4: 9, 3: 2, 2: 3, 1: 4 }, { honours: 9, points: 16, gold: 2, xnine: 3, valid: true }],
  ['counts that are none', 4, { 4: 3.7, 3: -2, 2: '5', 1: 'many' }, { honours: 8, points: 22, gold: 3, xnine: 0 }],
  ['more honours than arrows', 4, { 1: 41 }, { honours: 41, valid: false }],
])('scores %s, whose counts come back from the stored sums', (_, top, counts, expected) => {
  const score = computeScore(counts, top)
  expect(score).toMatchObject(expected)
  expect(zonesFromColumns(score, top)).toMatchObject({ zones: score.zones, valid: true })
})

// With a top of 4, 3 - 5 leaves -2 twos.
test.each<[TopZone, number, number]>([
  [4, 5, 3],
  [3, 5, 6],
])('sums that do not add up have no counts (%i)', (top, honours, points) => {
  expect(zonesFromColumns({ honours, points, gold: 0, xnine: 0 }, top)).toMatchObject({ zones: null, valid: false })
})

test.each([
  ['3', 3],
  ['4', 4],
  ['10+X', 4],
  ['', 4],
])('golds of %j mean a top zone of %i', (ToGolds, top) => {
  expect(topZone({ ToGolds })).toBe(top)
})

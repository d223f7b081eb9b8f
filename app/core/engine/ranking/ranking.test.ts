/*
 * Checks that `rankRows` lets tied rows share a rank and puts a marked row last, even with the
 * highest score.
 */
import { expect, test } from 'vitest'
import { rankRows } from './ranking'

const row = (id: number, score: number, irm = 0) => ({ id, score, gold: 0, xnine: 0, irm })

test('ranks full ties alike, and whoever has a mark behind the rest', () => {
  const ranked = rankRows([row(1, 590), row(2, 612, 5), row(3, 600), row(4, 590), row(5, 0)])
  // Two rows share rank 2, so the next takes 4.
  expect(ranked.map(({ id, rank, isShared }) => [id, rank, isShared])).toEqual([
    [3, 1, false],
    [1, 2, true],
    [4, 2, true],
    [5, 4, false],
    [2, 5, false],
  ])
})

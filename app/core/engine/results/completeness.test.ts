/*
 * Runs distanceStatus for distance 1 over rows that differ from an empty one in a few columns.
 * Typed numbers, shot arrows and marks compete there, and the cases show which of them decides.
 */
import { expect, test } from 'vitest'
import { rowOf } from '../../db/rows'
import { Qualifications } from '../../db/schema/qualification'
import { distanceStatus } from './completeness'
import type { ScoreRow } from './score-rows'

test.each([
  ['nobody has entered anything', {}, 'empty'],
  ['a distance was typed', { QuD1Score: 288, QuD1Status: 1 }, 'complete'],
  ['nothing but misses was typed', { QuD1Status: 1 }, 'complete'],
  ['another distance was typed', { QuD2Score: 288, QuD2Status: 1, QuScore: 288 }, 'empty'],
  ['only a total was typed', { QuScore: 540 }, 'complete'],
  ['one end of two was shot', { QuD1Arrowstring: 'LLL', QuD1Score: 30, QuD1Status: 1 }, 'partial'],
  ['an arrow is missing in between', { QuD1Arrowstring: 'LLL LL', QuD1Score: 50, QuD1Status: 1 }, 'partial'],
  ['all arrows were shot', { QuD1Arrowstring: 'LLLLLA', QuD1Score: 50, QuD1Status: 1 }, 'complete'],
  ['a score was typed over some arrows', { QuD1Arrowstring: 'LLL', QuD1Score: 55, QuD1Status: 1 }, 'complete'],
  ['the archer did not start', { QuIrmType: 10 }, 'complete'],
])('when %s', (_, values, status) => {
  // Two ends of three make six arrows. "LLL" explains a score of 30 and is partial with three of
  // six, but it does not explain 55, which therefore counts as typed and complete.
  const row = rowOf(Qualifications, values) as unknown as ScoreRow
  expect(distanceStatus(row, 1, { ends: 2, arrows: 3 })).toBe(status)
})

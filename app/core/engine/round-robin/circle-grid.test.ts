/*
 * Checks circleGrid against written-out rounds, for even and odd groups, one leg and two. roundsOf
 * folds the rows of a round into text such as "1-4 2-3".
 */
import { expect, test } from 'vitest'
import { groupBy } from '../../collections'
import { circleGrid } from './circle-grid'

/** Each round's matches, in their order. */
function roundsOf(groupSize: number, legs?: number) {
  const rounds = groupBy(circleGrid(groupSize, legs), ({ round }) => round)
  return [...rounds.values()].map((sides) => {
    const ordered = sides.toSorted((a, b) => a.matchno - b.matchno)
    // Even numbers are the first side of a match and take the dash; odd ones close it with a
    // space.
    return ordered
      .map(({ item, matchno }) => item + (matchno % 2 ? ' ' : '-'))
      .join('')
      .trim()
  })
}

test.each([
  [0, 1, ['1-2']],
  [2, 2, ['1-2', '2-1']],
  [4, 2, ['1-4 2-3', '1-3 4-2', '1-2 3-4', '4-1 3-2', '3-1 2-4', '2-1 4-3']],
  // Item 6 is nobody: whoever meets it rests.
  [5, 1, ['1-6 2-5 3-4', '1-5 6-4 2-3', '1-4 5-3 6-2', '1-3 4-2 5-6', '1-2 3-6 4-5']],
])('a group of %i meets over %i leg(s) in the rounds %j', (groupSize, legs, rounds) => {
  expect(roundsOf(groupSize, legs)).toEqual(rounds)
})

/*
 * Draws a bracket of 128, plays it phase by phase and prints the median speed of 31 runs. The test
 * checks the podium and sets no limit on the time.
 */
import { expect, test } from 'vitest'
import { drawnBracketOf, finalRanks, playRound } from '../support/brackets'

const MATCHES = 128

test('a bracket of 128, drawn and played to the podium', () => {
  const times = Array.from({ length: 31 }, () => {
    const start = performance.now()
    const state = drawnBracketOf(64, 128)
    for (const phase of [64, 32, 16, 8, 4, 2, 1, 0]) playRound(state, phase)
    expect(finalRanks(state).slice(0, 4)).toEqual([1, 2, 3, 4])
    return performance.now() - start
  })
  // Of 31 sorted times, index 15 has 15 on either side.
  const median = times.toSorted((a, b) => a - b)[15]!
  console.log(`A bracket of 128, drawn and played: ${Math.round((1000 * MATCHES) / median)} matches a second`)
})

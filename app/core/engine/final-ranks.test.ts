/*
 * Plays drawn brackets through helpers and compares the final ranks that result, for the common
 * and the French rule, classification events, disqualifications and corrections. Archers have ids
 * from 101 on in the order of their seeds, and the lists of ranks follow that order. A 0 stands
 * for a rank that is not decided yet.
 */
import { expect, test } from 'vitest'
import { drawnBracketOf, finalRanks, playRound } from '../../../tests/support/brackets'
import { IRM, matchAt } from './bracket'
import { enterMatch } from './match-entry'

const countTo = (last: number) => Array.from({ length: last }, (_, index) => index + 1)

test.each([
  [4, false],
  [12, true],
  [7, false],
  [24, false],
  [48, false],
])(
  'played to the end from 1/%i (team: %s), the better seed always winning, everyone ends where he started',
  (start, team) => {
    const state = drawnBracketOf(start, 110, { team, locRule: start === 7 ? 'FR' : '', toCategory: 4 })
    // The French rule serves only the draw here; the ranks are then given by the common one.
    if (start === 7) state.locRule = ''
    // The bronze match, 1, is played before the gold match, 0. Starts such as 48, 24 or 7 are not
    // in the list, yet these rounds play them to the end.
    for (const phase of [64, 32, 16, 8, 4, 2, 1, 0]) playRound(state, phase)
    expect(finalRanks(state)).toEqual(countTo(110))
  },
)

test('the common rule ranks the losers of a round by their average arrow', () => {
  const state = drawnBracketOf(8, 16)
  // Ranks 9 to 16 lose; 12 and 13 shoot alike.
  const arrows = new Map([
    [109, 'JJJJJJJJI'],
    [111, 'LJJJJJJJJ'],
    [112, 'JJJJJJJJJ'],
    [113, 'JJJJJJJJJ'],
  ])
  playRound(state, 8, (id) => arrows.get(id) ?? 'IIIIIIIII')
  // 111 is best and gets 9; 112 and 113 share 10, so 11 is skipped and 109 gets 12. The four with
  // equal arrows share 13.
  expect(finalRanks(state)).toEqual([0, 0, 0, 0, 0, 0, 0, 0, 12, 13, 9, 10, 10, 13, 13, 13])
})

test('the French rule gives them one place, and orders the quarter-finals by sets and total', () => {
  const state = drawnBracketOf(8, 16, { locRule: 'FR' })
  playRound(state, 8)
  expect(finalRanks(state)).toEqual([...Array(8).fill(0), ...Array(8).fill(9)])

  // Only the four losers of the round have arrows here. 107 comes first by sets, 106 beats the
  // others by total, and 105 and 108, who are equal, share 7.
  const arrows = new Map([
    [105, 'JJJJJJJJJ'],
    [106, 'JJJJJJJJL'],
    [107, 'LLLJJJJJJJJJ'],
    [108, 'JJJJJJJJJ'],
  ])
  playRound(state, 4, (id) => arrows.get(id)!)
  expect(finalRanks(state).slice(0, 8)).toEqual([0, 0, 0, 0, 7, 6, 5, 7])
})

test('the first quarter-finals decided leave their losers the last places', () => {
  const state = drawnBracketOf(4, 8, { locRule: 'FR' })
  for (const matchNo of [8, 10])
    enterMatch(
      state,
      matchNo,
      [
        { matchNo, score: 6 },
        { matchNo: matchNo + 1, score: 2 },
      ],
      { mode: 'result' },
    )
  // Both losers have 2 points and share 7, although two quarter-finals are still open; the places
  // above stay free for those.
  expect(finalRanks(state)).toEqual([0, 0, 0, 7, 0, 0, 0, 7])
})

test('a classification event ranks the archers of the main event', () => {
  const rootIndividuals = drawnBracketOf(4, 8).individuals
  const state = drawnBracketOf(2, 4, { event: { EvWinnerFinalRank: 5 } })
  // With no individuals of its own, the event can put its ranks only on the archers of the main
  // event, where they are read below.
  Object.assign(state, { rootIndividuals, individuals: new Map() })
  for (const phase of [2, 1, 0]) playRound(state, phase)
  expect(finalRanks({ ...state, individuals: rootIndividuals })).toEqual([5, 6, 7, 8, 0, 0, 0, 0])

  enterMatch(state, 0, [{ matchNo: 0, arrows: 'LLL' }])
  // The new arrows leave the gold match undecided, which takes back ranks 5 and 6; the bronze
  // match keeps 7 and 8.
  expect(finalRanks({ ...state, individuals: rootIndividuals })).toEqual([0, 0, 7, 8, 0, 0, 0, 0])
})

test('whoever was disqualified in the finals keeps the rank that he has', () => {
  const state = drawnBracketOf(2, 4)
  // 99 cannot come out of a bracket of four, so finding it again proves that rank 2 was not
  // written over it.
  Object.assign(state.individuals.get(102)!, { IndIrmTypeFinal: IRM.disqualified, IndRankFinal: 99 })
  for (const phase of [2, 1, 0]) playRound(state, phase)
  expect(finalRanks(state)).toEqual([1, 99, 3, 4])
})

test('the gold match is ranked before the bronze match is shot, also after a correction further up', () => {
  const state = drawnBracketOf(2, 4)
  playRound(state, 2)
  playRound(state, 0)
  expect(finalRanks(state)).toEqual([1, 2, 0, 0])
  enterMatch(state, 4, [
    { matchNo: 4, arrows: 'JJJJJJJJJ' },
    { matchNo: 5, arrows: 'LLLLLLLLL' },
  ])
  // The correction sends 104 to the final in place of 101. He takes over the won side and its rank
  // 1, while 101 drops to the bronze match, which has not been shot.
  expect(finalRanks(state)).toEqual([0, 2, 0, 1])
})

test('nobody wins a final in which both are out', () => {
  const state = drawnBracketOf(2, 4)
  playRound(state, 2)
  const [first, second] = matchAt(state, 0)!
  enterMatch(state, 0, [
    { matchNo: first.FinMatchNo, irm: 10 },
    { matchNo: second.FinMatchNo, irm: 15 },
  ])
  // Both share rank 2, and rank 1 stays empty.
  expect(finalRanks(state)).toEqual([2, 2, 0, 0])
})

/*
 * Plays drawn brackets in memory and checks which final rank everyone has after each entry. Each
 * test draws a state, enters whole rounds or single matches into it, and compares the ranks, which
 * are listed in seeding order: the first belongs to archer 101. A 0 stands for whoever has no
 * final rank yet. Several tests enter a match again afterwards, to see which ranks a correction
 * takes back.
 */
import { expect, test } from 'vitest'
import { drawnBracketOf, enterSides, finalRanks, playRound } from '../../../../tests/support/brackets'
import { IRM, treeOf } from './bracket'
import { STANDARD_PHASES } from './phases'

const countTo = (last: number) => Array.from({ length: last }, (_, index) => index + 1)

test.each([
  [4, false],
  [12, true],
  [24, false],
  [48, false],
])(
  'played to the end from 1/%i (team: %s), the better seed always winning, everyone ends where he started',
  (start, team) => {
    // Category 4 ranks the losers of a round by their qualification and not by their arrows, so
    // each must end on his own seed.
    const state = drawnBracketOf(start, 110, { team, toCategory: 4 })
    for (const phase of [64, 32, 16, 8, 4, 2, 1, 0]) playRound(state, phase)
    expect(finalRanks(state)).toEqual(countTo(110))
  },
)

test.each([65, 72, 73, 79, 104])('where %i archers from 1/48 play for every place, none is left out', (archers) => {
  const state = drawnBracketOf(48, archers, { places: 104 })
  // The main event comes before those below it, which take its losers.
  for (const event of treeOf(state)) for (const phase of STANDARD_PHASES) playRound(event, phase)
  // The comparator sorts by number, as text would put 10 before 2. Each place must occur exactly
  // once.
  expect(finalRanks(state).sort((a, b) => a - b)).toEqual(countTo(archers))
})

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
  // Eight finish ahead, so the best loser is 9th. The two equals share 10, which leaves 12 for the
  // next and 13 for the last four.
  expect(finalRanks(state)).toEqual([0, 0, 0, 0, 0, 0, 0, 0, 12, 13, 9, 10, 10, 13, 13, 13])
})

test('a total announced after a few arrows is that of the whole match', () => {
  const state = drawnBracketOf(4, 8, { event: { EvMatchMode: 0 } })
  enterSides(state, 8, [{ arrows: 'LLL' }, { arrows: 'LLL' }])
  for (const [index, lost] of [130, 140, 141, 139].entries()) {
    enterSides(state, 8 + 2 * index, [{ score: 145 }, { score: lost }], 'result')
  }
  expect(finalRanks(state).sort()).toEqual([0, 0, 0, 0, 5, 6, 7, 8])
  // Over the three arrows entered, 130 points would be 43.3 an arrow and beat everyone. Over a
  // whole match they are the fewest.
  expect(state.individuals.get(108)!.IndRankFinal).toBe(8)
})

test.each([
  [8, 16, 9],
  [7, 14, 9],
  [14, 28, 17],
])('under the French rule the first losers from 1/%i share one place', (start, archers, place) => {
  const state = drawnBracketOf(start, archers, { locRule: 'FR' })
  playRound(state, archers > 16 ? 16 : 8)
  // Whoever is still in has 0. Of 14 archers from 1/7, the six losers share place 9.
  expect(finalRanks(state)).toEqual([...Array(place - 1).fill(0), ...Array(archers - place + 1).fill(place)])
})

test('the French rule orders the quarter-finals by sets and total', () => {
  const state = drawnBracketOf(4, 8, { locRule: 'FR' })
  // Archers 5 and 8 lose alike, 6 has a point more, 7 a set.
  const arrows = ['JJJJJJJJJ', 'JJJJJJJJL', 'LLLJJJJJJJJJ', 'JJJJJJJJJ']
  playRound(state, 4, (id) => arrows[id - 105]!)
  // Four finish ahead: the archer with a set is 4 + 1, the one with a point more 4 + 2, and the
  // two equals share 4 + 3.
  expect(finalRanks(state)).toEqual([0, 0, 0, 0, 7, 6, 5, 7])
})

test('under the French rule, equals share a place where one has no total, but not with who did not start', () => {
  const state = drawnBracketOf(4, 8, { locRule: 'FR' })
  enterSides(state, 8, [{ arrows: 'LLLLLLLLL' }, { arrows: 'JJJJJJJJJ' }])
  enterSides(state, 10, [{ arrows: 'LLLLLLLLL' }, { arrows: 'IIIIIIIII' }])
  enterSides(state, 12, [{ score: 6 }, { score: 0 }], 'result')
  enterSides(state, 14, [{ irm: 10 }, { score: 0 }], 'result')
  // The loser entered by result alone has no total, so the totals of the other two with 0 set
  // points are ignored as well.
  expect(finalRanks(state).toSorted()).toEqual([0, 0, 0, 0, 5, 5, 5, 8])
  enterSides(state, 12, [{ score: 6 }, { score: 2 }], 'result')
  // With 2 set points he is alone on his score, so the totals of the other two count again.
  expect(finalRanks(state).toSorted()).toEqual([0, 0, 0, 0, 5, 6, 7, 8])
})

test('the first quarter-finals decided leave their losers the last places, the disqualified the very last', () => {
  const state = drawnBracketOf(4, 8, { locRule: 'FR' })
  for (const matchNo of [8, 10]) enterSides(state, matchNo, [{ score: 6 }, { score: 2 }], 'result')
  // Two losers so far leave 8 - 2 = 6 ahead of them, so both are 7th.
  expect(finalRanks(state)).toEqual([0, 0, 0, 7, 0, 0, 0, 7])
  enterSides(state, 10, [{ score: 6 }, { score: 2, irm: IRM.disqualified }], 'result')
  expect(finalRanks(state)).toEqual([0, 0, 0, 8, 0, 0, 0, 7])
})

test('an empty slot takes no place, whatever was shot in it', () => {
  const state = drawnBracketOf(8, 16, { locRule: 'FR' })
  playRound(state, 8)
  for (const matchNo of [8, 10]) enterSides(state, matchNo, [{ score: matchNo === 8 ? 4 : 2 }, { score: 6 }], 'result')
  expect(finalRanks(state).slice(0, 8)).toEqual([7, 0, 0, 0, 8, 0, 0, 0])
  enterSides(state, 16, [{ irm: 10 }, { irm: 10 }])
  // Archer 101 now leaves a round earlier. His empty slot still counts as a loser, so archer 104
  // comes 6 + 1 = 7th.
  expect(finalRanks(state).slice(0, 8)).toEqual([9, 0, 0, 0, 7, 0, 0, 0])
})

test.each([false, true])('an event for the places from 5 on ranks its first losers from 9 (team: %s)', (team) => {
  const state = drawnBracketOf(4, 8, { team, event: { EvWinnerFinalRank: 5 } })
  playRound(state, 4)
  expect(finalRanks(state)).toEqual([0, 0, 0, 0, 9, 9, 9, 9])
})

test('a correction further up leaves the places that were decided in a classification event', () => {
  const state = drawnBracketOf(8, 16, { places: 8 })
  for (const phase of [8, 4]) playRound(state, phase)
  for (const phase of [2, 1, 0]) playRound(state.below[0]!, phase)
  enterSides(state, 16, [{ arrows: 'LLLLLLLLL' }, { arrows: 'IIIIIIIII' }])
  expect(finalRanks(state).slice(0, 8)).toEqual([0, 0, 0, 0, 5, 6, 7, 8])

  // Three arrows leave this gold match undecided, so its two archers lose places 5 and 6, while
  // the bronze match keeps 7 and 8.
  enterSides(state.below[0]!, 0, [{ arrows: 'LLL' }])
  expect(finalRanks(state).slice(0, 8)).toEqual([0, 0, 0, 0, 0, 0, 7, 8])
})

test('a preview, which has no phases, ranks nobody', () => {
  const state = { ...drawnBracketOf(2, 4), phases: [] }
  for (const phase of [2, 1, 0]) playRound(state, phase)
  expect(finalRanks(state)).toEqual([0, 0, 0, 0])
})

test('whoever was disqualified in the finals keeps the rank that he has', () => {
  const state = drawnBracketOf(2, 4)
  // The bracket could never give rank 99 here, so finding it again proves that the row was left
  // alone.
  Object.assign(state.individuals.get(102)!, { IndIrmTypeFinal: IRM.disqualified, IndRankFinal: 99 })
  for (const phase of [2, 1, 0]) playRound(state, phase)
  expect(finalRanks(state)).toEqual([1, 99, 3, 4])
})

test('the gold match is ranked before the bronze match is shot, also after a correction further up', () => {
  const state = drawnBracketOf(2, 4)
  playRound(state, 2)
  playRound(state, 0)
  expect(finalRanks(state)).toEqual([1, 2, 0, 0])
  enterSides(state, 4, [{ arrows: 'JJJJJJJJJ' }, { arrows: 'LLLLLLLLL' }])
  // Archer 104 takes over the slot that won the gold match. Archer 101 now waits for the bronze
  // match.
  expect(finalRanks(state)).toEqual([0, 2, 0, 1])
})

test('nobody wins a final in which both are out', () => {
  const state = drawnBracketOf(2, 4)
  playRound(state, 2)
  enterSides(state, 0, [{ irm: 10 }, { irm: 15 }])
  // Without a winner both count as losers of the gold match and share place 2; nobody gets place
  // 1.
  expect(finalRanks(state)).toEqual([2, 2, 0, 0])
})

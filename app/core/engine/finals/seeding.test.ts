/*
 * Draws brackets of many sizes and checks who stands where: the slots that stay empty, the seeds
 * that skip a round, the ties to settle first, and the ranks that allow or forbid a draw. The
 * support helpers build the state, and archers get ids from 101 in the order of their ranks.
 * `seedsOf` takes 100 off an id, so its numbers are the ranks from before a shoot-off.
 */
import { expect, test } from 'vitest'
import { bracketOf, drawnBracketOf, finalRanks, rankingRow } from '../../../../tests/support/brackets'
import { type FinalsState, matchesOf, treeOf } from './bracket'
import { isAwaited } from './progression'
import { bracketMatchNumbers, emptySlots, pendingTies, resolveShootOff } from './seeding'

/** The ranks that meet in a phase, 0 for an empty slot. */
const seedsOf = (state: FinalsState, phase: number) =>
  matchesOf(state, phase).map((match) => match.map((side) => side.FinAthlete && side.FinAthlete - 100))

test.each([
  [2, 3, false],
  [4, 5, false],
  [8, 9, false],
  [16, 24, false],
  [12, 20, true],
  [7, 12, false],
  [14, 21, false],
  [24, 40, false],
  [48, 70, false],
])('from 1/%i, the number of %i entrants tells where nobody will stand', (start, entrants, team) => {
  const main = drawnBracketOf(start, entrants, { team, places: 2 * start, locRule: 'FR' })
  const told = new Map<FinalsState, ReadonlySet<number>>()
  // An event below needs the slots told for the one above it, so the tree has to yield that one
  // first.
  for (const state of treeOf(main)) {
    const { above, event, finals } = state
    told.set(state, emptySlots(event, main.grids, above ? { above: told.get(above) } : { entrants }))
    // What the drawn bracket itself shows: slots with nobody in them for whom nobody is still to
    // come.
    const left = [...finals.values()].filter(
      ({ FinAthlete, FinMatchNo }) => !FinAthlete && !isAwaited(state, FinMatchNo),
    )
    // `emptySlots` works from the highest slot down, so its set is sorted before the comparison.
    expect([...told.get(state)!].sort((a, b) => a - b)).toEqual(left.map(({ FinMatchNo }) => FinMatchNo))
  }
})

test.each([
  [16, false, 64],
  [12, true, 64],
  [48, false, 256],
  [2, false, 8],
  [24, true, 0],
  [12, false, 0],
  [7, false, 0],
])('a start at %i (team: %s) has %i slots', (start, team, slots) => {
  // A first round at phase n has the slots 0 to 4n - 1: 64 from 16, and 256 from 48, which is
  // played in the grid of 64. No slots means that `phases` has no row for that size and kind of
  // event; 7 gets one in the tests that pass `locRule: 'FR'`.
  const { event, grids, phases } = bracketOf(start, 0, { team })
  expect(bracketMatchNumbers(event, grids, phases)).toEqual(Array.from({ length: slots }, (_, matchNo) => matchNo))
})

// With 12 archers from 7, the ranks 13 and 14 are missing, so 3 and 4 wait in phase 4 beside 1 and
// 2, while 5 still has to meet 12.
test.each([
  [
    2,
    4,
    2,
    [
      [1, 4],
      [3, 2],
    ],
  ],
  [
    8,
    16,
    8,
    [
      [1, 16],
      [9, 8],
      [5, 12],
      [13, 4],
      [3, 14],
      [11, 6],
      [7, 10],
      [15, 2],
    ],
  ],
  // The best seeds skip the first round.
  [
    7,
    14,
    4,
    [
      [1, 0],
      [0, 0],
      [0, 0],
      [0, 2],
    ],
  ],
  [
    7,
    12,
    4,
    [
      [1, 0],
      [0, 4],
      [3, 0],
      [0, 2],
    ],
  ],
  // Where nobody can come from below, they skip the next one too.
  [
    4,
    3,
    2,
    [
      [1, 0],
      [3, 2],
    ],
  ],
  [4, 2, 0, [[1, 2]]],
  [1, 2, 0, [[1, 2]]],
])('a start at %i with %i archers brings these seeds to phase %i', (start, archers, phase, seeds) => {
  expect(seedsOf(drawnBracketOf(start, archers, { locRule: 'FR' }), phase)).toEqual(seeds)
})

test.each([
  [48, 104, 16],
  [24, 56, 16],
])('from 1/%i the eight best of %i wait in phase %i', (start, archers, phase) => {
  const waiting = seedsOf(drawnBracketOf(start, archers), phase).flat().filter(Boolean)
  expect(waiting.toSorted((a, b) => a - b)).toEqual([1, 2, 3, 4, 5, 6, 7, 8])
})

test('a bracket for the places from 9 on takes the ranks 9 to 24', () => {
  const state = drawnBracketOf(8, 26, { event: { EvFirstQualified: 9 } })
  expect(seedsOf(state, 8)[0]).toEqual([9, 24])
  // Only 25 and 26, behind the last place, have a final rank before a match is shot.
  expect(finalRanks(state)).toEqual([...Array(24).fill(0), 25, 26])
})

test('ties are settled where they decide a place or a seed', () => {
  const ranks = [1, 2, 3, 3, 5, 5, 7, 7, 7, 10, 10]
  // A positive `IndSO` marks the tie across the cut at 8, a negative one a tie that only orders
  // seeds; with 0, the tie at 10 is passed over.
  const individuals = new Map(
    ranks.map((rank, index) => [index, rankingRow(rank, { IndSO: rank === 7 ? 7 : rank > 7 ? 0 : -rank })]),
  )
  const { event } = bracketOf(4, 0)
  const cut = { rank: 7, ids: [6, 7, 8], shootOff: true, places: [7, 8, 9] }
  const seeds = { rank: 5, ids: [4, 5], shootOff: false, places: [5, 6] }
  expect(pendingTies(event, individuals)).toEqual([{ ...seeds, rank: 3, ids: [2, 3], places: [3, 4] }, seeds, cut])
  // The window is now 5 to 8, so the tie over the places 3 and 4 drops out.
  expect(pendingTies({ ...event, EvFirstQualified: 5, EvNumQualified: 4 }, individuals)).toEqual([seeds, cut])
})

test.each<[string, [number, number][], boolean]>([
  [
    'nobody shares a place',
    [
      [103, 4],
      [104, 3],
    ],
    true,
  ],
  ['two beyond the last place may', [[105, 6]], true],
  ['a place given twice', [[103, 2]], false],
  ['a place given to one archer too many', [[105, 4]], false],
  ['a place left empty', [[104, 7]], false],
])('a draw where %s', (_, ranks, isDrawn) => {
  const state = bracketOf(2, 6)
  // A refused draw must leave the state untouched, so the ranks are checked before any of them is
  // written.
  const before = structuredClone(state)
  expect(resolveShootOff(state, new Map(ranks), new Map())).toBe(isDrawn)
  if (!isDrawn) expect(state).toEqual(before)
  else expect(state.event.EvShootOff).toBe(1)
})

test('a tie across the first place can be settled with archers missing', () => {
  const state = bracketOf(2, 6, { event: { EvFirstQualified: 4 } })
  expect(
    resolveShootOff(
      state,
      new Map([
        [103, 4],
        [104, 3],
        [105, 5],
        [106, 6],
      ]),
      new Map(),
    ),
  ).toBe(true)
  // The window runs from 4 to 7. Archer 103 now holds rank 4 and so takes the first seed's slot;
  // nobody has rank 7, which leaves his opponent's slot empty.
  expect(seedsOf(state, 2)).toEqual([
    [3, 0],
    [6, 5],
  ])
})

test.each([
  [1, ' K', 'X+'],
  [3, 'JIHKKL', '24,30+'],
])('the shoot-off of %i arrows is kept and shown', (EvFinSO, arrows, decoded) => {
  const state = bracketOf(2, 4, { event: { EvFinSO } })
  // Letters are added up in groups of `EvFinSO` arrows, JIH to 24 and KKL to 30, and the plus
  // stands for `closest`.
  resolveShootOff(state, new Map(), new Map([[104, { arrows, closest: 1 }]]))
  expect(state.individuals.get(104)).toMatchObject({
    IndTieBreak: arrows.trim(),
    IndTbClosest: 1,
    IndTbDecoded: decoded,
  })
})

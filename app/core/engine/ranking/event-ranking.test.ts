/*
 * Checks how individual events are ranked, without a database. Rules and archers go through
 * `computeEventRanking`, and the expected places are written as short strings such as `1- 2+ 2+ 4`
 * or as rank fields. Fixed cases pin down cuts, ties and counted distances, while a random one
 * holds the ranks against a plain count of better archers. The last test covers who belongs to an
 * event in the first place.
 */
import { expect, test } from 'vitest'
import { archer, type Shot } from '../../../../tests/support/archer'
import { createRandom } from '../../../../tests/support/shooting'
import { rowOf } from '../../db/rows'
import type { EventsRow } from '../../db/schema'
import { EventClass, Events } from '../../db/schema/events'
import { buildIndividualsMembership, computeEventRanking } from './event-ranking'
import { byScore, type RankingEntry, scoreFields } from './ranking'

/**
 * Results come in the order of the members, as `computeEventRanking` fills its map member by
 * member; tests below pair the two by index. The 2 limits the ranks per distance, not the
 * distances that count towards a total.
 */
const rank = (rules: Partial<EventsRow>, members: readonly RankingEntry[]) => [
  ...computeEventRanking(rowOf(Events, rules), members, 2).values(),
]

/** Every archer's rank, with "+" for a shoot-off and "-" for any other place in the bracket. */
const standings = (rules: Partial<EventsRow>, members: readonly RankingEntry[]) =>
  rank(rules, members)
    .map(({ standing: { IndRank, IndSO } }) => `${IndRank}${['-', '', '+'][Math.sign(IndSO) + 1]}`)
    .join(' ')

const shooting = (...shots: Shot[]) => shots.map((shot, index) => archer(index + 1, [shot]))
const scoring = (...scores: number[]) => shooting(...scores.map((score): Shot => [score]))

const GOLDS_DIFFER = shooting([600], [590, 30], [590, 40], [580])
const bracket = (EvFinalFirstPhase: number, EvNumQualified: number, EvFirstQualified = 1) => ({
  EvFinalFirstPhase,
  EvNumQualified,
  EvFirstQualified,
})

// The cut decides the sign. With places 1 and 2, a tie over places 2 and 3 straddles it, so both
// get `2+`; with three places both are in, and golds part them. With places 3 and 4, three archers
// sharing rank 2 fill places 2 to 4 exactly, so nobody shoots off. An elimination takes its places
// from `EvElim1` or `EvElim2`, so the 9 in `EvNumQualified` has no effect there.
test.each([
  ['by golds without finals', {}, GOLDS_DIFFER, '1 3 2 4'],
  ['with a shoot-off on the cut, whatever the golds', bracket(2, 2), GOLDS_DIFFER, '1- 2+ 2+ 4'],
  ['by golds inside the bracket', bracket(2, 3), GOLDS_DIFFER, '1- 3- 2- 4'],
  ['full ties alike', bracket(2, 3), scoring(9, 8, 8, 7), '1- 2- 2- 4'],
  ['with a shoot-off for the places that skip a round', bracket(7, 14), scoring(9, 8, 8, 7), '1- 2+ 2+ 4-'],
  ['from the first place of a later bracket', bracket(2, 2, 3), scoring(9, 8, 7, 6, 5), '1 2 3- 4- 5'],
  ['with those who share the first place', bracket(2, 2, 3), scoring(9, 8, 8, 8, 5), '1 2- 2- 2- 5'],
  ['by the places of an elimination', { ...bracket(2, 9), EvElimType: 2, EvElim2: 1 }, scoring(9, 9, 8), '1+ 1+ 3'],
  ['with a shoot-off behind pools', { ...bracket(2, 9), EvElimType: 3, EvElim1: 4 }, scoring(9, 8, 8), '1- 2+ 2+'],
])('ranks %s', (_, rules, members, expected) => {
  expect(standings(rules, members)).toBe(expected)
})

test('ranks everybody behind the better ones, and lets no golds decide who enters the bracket', () => {
  const random = createRandom(7)
  const upTo = (limit: number) => Math.floor(random() * limit)
  for (let round = 0; round < 100; round++) {
    // Scores start at 1 because an archer without a result gets rank 0, which the count below
    // could not match. Only nine different scores make ties frequent.
    const members = shooting(...Array.from({ length: upTo(20) }, (): Shot => [1 + upTo(9), upTo(3), upTo(2)]))
    const [first, places] = [1 + upTo(3), 1 + upTo(12)]
    const ranked = rank(bracket(8, places, first), members).map(({ standing }, index) => ({
      ...standing,
      ...scoreFields(members[index]!),
    }))
    // In a shoot-off only a higher score puts somebody ahead, so its archers share a rank whatever
    // their golds; elsewhere the full order of `byScore` applies.
    const betterThan = (one: (typeof ranked)[number]) =>
      ranked.filter((other) => (one.IndSO > 0 ? other.score > one.score : byScore(other, one) < 0))
    expect(ranked.map((one) => one.IndRank)).toEqual(ranked.map((one) => betterThan(one).length + 1))

    // With first place 3 and two places, ranks 1 to 4 are on the entered side. A tie across the
    // cut shares one rank and so stays on one side; had golds split it, its score would turn up on
    // both.
    const [entered, left] = [true, false].map((isIn) =>
      ranked.filter(({ IndRank }) => IndRank < first + places === isIn).map(({ score }) => score),
    )
    expect(entered!.filter((score) => left!.includes(score))).toEqual([])
  }
})

test('ranks those who shot and whose mark leaves them a rank', () => {
  // Archer 3 has the highest total but no right to a rank, and takes no place from the others.
  // Archer 5 scored 0 with six arrows counted: that earns a rank in the event, but none at a
  // distance.
  const members = [
    archer(1, [[300], [280]]),
    archer(2, [[0], [290]]),
    archer(3, [[350], [350]], { IrmShowRank: 0 }),
    archer(4, []),
    archer(5, [[0, 0, 0, 6]]),
  ]
  expect(
    rank({}, members).map(({ current, standing }) => [standing.IndRankFinal, current.IndD1Rank, current.IndD2Rank]),
  ).toEqual([
    [1, 1, 2],
    [2, 0, 1],
    [0, 0, 0],
    [0, 0, 0],
    [3, 0, 0],
  ])
  // With a bracket the final rank must be absent, not 0: the exact comparison would fail on an
  // additional `IndRankFinal`.
  expect(rank(bracket(2, 4), members)[2]!.standing).toEqual({ IndRank: 0, IndSO: 0 })
})

test('ranks a running event by the average of each arrow counted', () => {
  // Archers 1 and 2 both average 9.75 (585 / 60 and 390 / 40), so golds per arrow decide: 14 / 40
  // beats 20 / 60. Archer 3 averages 331 / 60 over both distances, but 330 / 30 once only the
  // first one counts, and moves from last to first.
  const members = [
    archer(1, [[585, 20, 0, 60]]),
    archer(2, [[390, 14, 0, 40]]),
    archer(3, [
      [330, 9, 0, 30],
      [1, 0, 0, 30],
    ]),
  ]
  expect(standings({ EvRunning: 1 }, members)).toBe('2 1 3')
  expect(standings({ EvRunning: 1, EvLockResults: 1 }, members)).toBe('3 2 1')
})

test.each([
  ['the first distance', { EvLockResults: 1 }, 1],
  ['the best distance', { EvQualBestOfDistances: 1 }, 4],
  ['the best two, the earlier of equals', { EvQualBestOfDistances: 2 }, 2 + 4],
  ['the best of the first two', { EvLockResults: 2, EvQualBestOfDistances: 1 }, 2],
])('counts %s', (_, rules, arrows) => {
  // The arrow counts are powers of two, so their sum tells which distances were counted: 6 can
  // only be the second and the third. The second and the fourth are equal in score and golds,
  // which tests that the earlier one is taken.
  const distances: Shot[] = [
    [280, 5, 0, 1],
    [280, 6, 0, 2],
    [290, 8, 0, 4],
    [280, 6, 0, 8],
  ]
  expect(rank(rules, [archer(1, distances)])[0]!.current.IndHits).toBe(arrows)
})

test('makes members of all who entered an event, by class and sub-class', () => {
  const eventClass = (EcCode: string, EcClass: string, EcSubClass = '') =>
    rowOf(EventClass, { EcCode, EcDivision: 'CL', EcClass, EcSubClass })
  // Archer 2 matches both rows of CLH despite the lower case and the trailing space, and must be
  // listed once. Archer 1 is a member without having shot, while archers 3 and 4 fail on their
  // entry flag and status.
  const members = buildIndividualsMembership(
    [
      archer(1, [], { EnSubClass: '2' }),
      archer(2, [[300]], { EnClass: 's1h', EnSubClass: '1 ', IrmShowRank: 0 }),
      archer(3, [[300]], { EnIndFEvent: 0 }),
      archer(4, [[300]], { EnStatus: 5 }),
      archer(5, [[300]], { EnClass: 'S1F' }),
    ],
    [eventClass('CLH', 'S1H'), eventClass('CLH', 'S1H', '1'), eventClass('CL1', 'S1H', '1'), eventClass('CL1', 'S1F')],
  )
  expect([...members].map(([code, entries]) => [code, ...entries.map(({ EnId }) => EnId)])).toEqual([
    ['CLH', 1, 2],
    ['CL1', 2, 5],
  ])
})

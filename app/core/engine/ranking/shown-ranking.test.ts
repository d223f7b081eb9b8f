/*
 * Runs made-up entries through `shownRanking` and compares each category as two strings: the
 * ranked archers, with 0 for whoever has no rank, and the further attempts. The cases cover who
 * gets a rank, when settled places outweigh golds, and honours.
 */
import { expect, test } from 'vitest'
import { shownRanking } from './shown-ranking'

/**
 * A score of 0 also gives 0 hits, so such an entry counts as still to shoot.
 */
const entry = (EnFirstName: string, QuScore: number, values = {}) => ({
  EnId: 1,
  EnDivision: 'CL',
  EnClass: 'S1F',
  EnFirstName,
  EnStatus: 0,
  EnIndClEvent: 1,
  EnIndFEvent: 1,
  QuScore,
  QuGold: 0,
  QuXnine: 0,
  QuHits: QuScore && 36,
  QuArrow: 0,
  IrmShowRank: 1,
  settledRank: 0,
  ...values,
})

const ranksOf = (entries: ReturnType<typeof entry>[], countsHonours = false) =>
  shownRanking(entries, countsHonours).map(({ archerClass, ranking, others }) => [
    archerClass,
    ranking.map(({ entry, rank }) => `${rank} ${entry.EnFirstName}`).join(', '),
    others.map(({ EnFirstName }) => EnFirstName).join(', '),
  ])

test('ranks each category by what is entered, with those who have no rank at the end', () => {
  // Categories come in the order of their first entry. The guest is in neither list, since
  // `EnIndClEvent` is 0.
  expect(
    ranksOf([
      entry('ROUX', 590, { EnClass: 'S1H' }),
      entry('DURAND', 0),
      entry('PETIT', 610, { IrmShowRank: 0 }),
      entry('SIMON', 595, { EnStatus: 6 }),
      entry('MARTIN', 590),
      entry('FAURE', 580),
      entry('BERNARD', 590),
      entry('LEROY', 600, { QuGold: 12 }),
      entry('LEROY again', 605, { EnIndFEvent: 0 }),
      entry('Guest', 700, { EnIndClEvent: 0 }),
    ]),
  ).toEqual([
    ['S1H', '1 ROUX', ''],
    ['S1F', '1 LEROY, 2 BERNARD, 2 MARTIN, 4 FAURE, 0 DURAND, 0 PETIT, 0 SIMON', 'LEROY again'],
  ])
})

test('a shoot-off for the bracket counts more than golds, and as long as one place is open, nobody’s', () => {
  const archers = [
    entry('ROUX', 590, { settledRank: 8, QuGold: 2 }),
    entry('MARTIN', 590, { settledRank: 9, QuGold: 9 }),
    entry('LEROY', 600, { settledRank: 7 }),
    entry('DURAND', 0),
    entry('SIMON', 595, { EnStatus: 6 }),
  ]
  // Neither DURAND, who has not shot, nor SIMON, who may not shoot any more, keeps the places from
  // being settled: ROUX's 8 beats MARTIN's 9 golds.
  expect(ranksOf(archers)).toEqual([['S1F', '1 LEROY, 2 ROUX, 3 MARTIN, 0 DURAND, 0 SIMON', '']])
  const late = entry('PETIT', 400)
  // PETIT has shot but has no settled place, so golds decide for everybody again.
  expect(ranksOf([...archers, late])).toEqual([['S1F', '1 LEROY, 2 MARTIN, 3 ROUX, 4 PETIT, 0 DURAND, 0 SIMON', '']])
  for (const left of [{ EnStatus: 6 }, { EnIndFEvent: 0 }]) {
    const played = entry('SIMON', 595, { ...left, settledRank: 8 })
    // His settled place keeps SIMON ranked in both cases.
    expect(ranksOf([archers[2]!, played])).toEqual([['S1F', '1 LEROY, 2 SIMON', '']])
  }
})

test('ranks by honours first at a Beursault', () => {
  const archers = [entry('MARTIN', 90, { QuArrow: 38 }), entry('ROUX', 85, { QuArrow: 39 })]
  expect(ranksOf(archers, true)).toEqual([['S1F', '1 ROUX, 2 MARTIN', '']])
  expect(ranksOf(archers)).toEqual([['S1F', '1 MARTIN, 2 ROUX', '']])
})

/*
 * Checks where scoring goes on, on small cards that are written as strings of arrows. target()
 * sends each string through withChange, so score, status and confirmation come from the code under
 * test and not from the fixture. The walks feed each answer of nextSpot back in as the next place,
 * together with the spots already passed.
 */
import { expect, test } from 'vitest'
import type { DistanceCard, QualificationContext } from '../../core/engine/zedazire/qualification-cards'
import { firstOpen, nextSpot, openDistance, spotKey, withChange } from './cards'

/**
 * Three ends of two arrows make six, and six tens make the 60 points.
 */
const SHAPE = { distance: 1, ends: 3, arrowsPerEnd: 2, confirmed: false, mostPoints: 60, face: 5 } as const
/**
 * K counts as gold and as X, L as gold alone.
 */
const COUNTING = { gold: 'KL', xnine: 'K' }

/** Cards of one distance of three ends, two arrows each; "*" marks a confirmed one. */
const target = (...cards: string[]) =>
  cards.map((arrows, index) => {
    const blank = { ...SHAPE, arrowString: '', score: 0, hits: 0, gold: 0, xnine: 0, status: 'empty' } as DistanceCard
    const card = { qualificationId: index + 1, score: 0, counting: COUNTING, distances: [blank] }
    // Places count from 1, and a blank becomes an empty letter: "K " gives { 1: 'K', 2: '' }, an
    // end with its second arrow missing.
    const shot = Object.fromEntries([...arrows.replace('*', '')].map((letter, at) => [at + 1, letter.trim()]))
    const change = {
      tournamentId: 1,
      qualificationId: index + 1,
      distance: 1,
      arrows: shot,
      confirm: arrows.includes('*'),
    }
    return withChange(card as unknown as QualificationContext, change)
  })

// Each row holds the cards, the archer and end just entered, and the archer and end expected next.
// Archers count from 1, ends from 0.
test.each([
  ['the neighbour lacks this end', ['KK', ''], [1, 0], [2, 0]],
  ['everybody has this end', ['KK', 'KK'], [2, 0], [1, 1]],
  ['an arrow was left out by a lone archer', ['K '], [1, 0], [1, 1]],
  ['somebody was passed over', ['KK', 'K', 'KKKK'], [3, 1], [1, 1]],
  ['only confirming is left', ['KKKKKK*', 'KKKKKK'], [1, 2], [2, 2]],
  ['all is done', ['KKKKKK*', 'KKKKKK*'], [1, 2], undefined],
])('where scoring goes on: %s', (_name, cards, [card, end], expected) => {
  const next = nextSpot(target(...cards), { card: card!, end: end!, distance: 1 })
  expect(next && [next.card, next.end]).toEqual(expected)
})

test.each([
  ['two who are absent', 1, ['B', 'C'], '1A 1B 1C 1D 2A 2B 2C 2D 3A 3B 3C 3D'],
  ['who has begun behind the first, with the last one absent', 2, ['D'], '1B 1C 1D 1A 2A 2B 2C 2D 3A 3B 3C 3D'],
])('Enter leads from end to end past %s', (_name, first, absent, expected) => {
  const shot = ['', '', '', '']
  const passed = new Set<string>()
  const way: string[] = []
  let at: ReturnType<typeof nextSpot> = { card: first, end: 0 }
  // The way has twelve steps; the limit of 20 ends the loop should nextSpot go round in circles.
  while (at && way.length < 20) {
    const { card, end } = at
    const name = 'ABCD'[card - 1]!
    way.push(`${end + 1}${name}`)
    // An absent archer's card is visited but stays empty. The others confirm with their last end,
    // or the walk would go on to confirming.
    if (!absent.includes(name)) shot[card - 1] += end === 2 ? 'KK*' : 'KK'
    const spot = { ...at, distance: 1 as const }
    at = nextSpot(target(...shot), spot, passed)
    passed.add(spotKey(spot))
  }
  expect(way.join(' ')).toBe(expected)
})

// Archer 2 still lacks ends 1 and 2, which were not passed themselves. As his card is empty and
// was passed at end 0, he alone opens no further end.
test('whoever types each card as a whole passes an absent archer once', () => {
  const passed = new Set([spotKey({ card: 2, end: 0, distance: 1 })])
  expect(nextSpot(target('KKKKKK*', '', 'KKKKKK*'), { card: 3, end: 0, distance: 1 }, passed)).toBeUndefined()
})

// The first card lacks an arrow of end 1, the second only of end 2, so the lower one is opened. K,
// L and J add up to 10 + 10 + 9 = 29.
test('a card opens at its first end that lacks an arrow, with its sums', () => {
  const cards = target('KLJ', 'KKKKK')
  expect(firstOpen(cards)).toEqual({ distance: 1, end: 1 })
  expect(cards[0]).toMatchObject({ score: 29, distances: [{ status: 'partial', gold: 2, xnine: 1 }] })
})

test('the next distance is one that somebody has still to shoot', () => {
  const [first, second] = [target('KKKKKK*', 'KKKKKK*'), target('', '')]
  const both = first.map((card, at) => ({
    ...card,
    distances: [...card.distances, { ...second[at]!.distances[0]!, distance: 2 as const }],
  }))
  expect([openDistance(both), openDistance(first)]).toEqual([2, undefined])
  // Whoever was not there holds nobody up.
  const [absent] = target('')
  // The added archer has no arrow at distance 1. With 1 given as done he is left out, and the
  // other two lead on to distance 2.
  const three = [...both, { ...absent!, distances: [...absent!.distances, second[0]!.distances[0]!] }]
  expect(openDistance(three as typeof both, 1)).toBe(2)
})

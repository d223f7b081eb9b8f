/*
 * Checks on which targets and letters the sides of a round are put after an input in one box, and
 * how a target is padded for storing. The expected places are written as short strings, so that a
 * whole filling can be compared at once.
 */
import { expect, test } from 'vitest'
import { fillTargets, padTarget, type TargetLayout } from './target-filling'

const SINGLE = { twoPerTarget: false, twoMatches: false }
const SHARED = { twoPerTarget: true, twoMatches: false }

/** "12A 12B 13A": the first places from the lowest box on, "-" for an empty one. */
const places = (input: string, layout: TargetLayout, matchNo = 16, byes: number[] = []) =>
  fillTargets({ phase: 8, matchNo, input, layout, byes: new Set(byes) })
    ?.slice(0, 9)
    .map(({ matchNo, target, letter }) => `${matchNo}:${Number(target) || '-'}${letter}`)
    .join(' ')

// One star leaves one target free after every two: from 12 on come 12 and 13, then 15 and 16. With
// shared targets the gap still counts targets, not sides. A plain number fills its own box alone,
// and box 17, being the second side, gets B where both opponents share.
test.each<[string, TargetLayout, number, string | undefined]>([
  ['12*', SINGLE, 16, '16:12 17:13 18:15 19:16 20:18 21:19 22:21 23:22 24:24'],
  ['12 *', SINGLE, 17, '17:12 18:13 19:15 20:16 21:18 22:19 23:21 24:22 25:24'],
  ['12*', SHARED, 16, '16:12A 17:12B 18:13A 19:13B 20:15A 21:15B 22:16A 23:16B 24:18A'],
  [
    '12*',
    { ...SINGLE, twoMatches: true, waves: 'ABCD' },
    16,
    '16:12A 17:13A 18:12C 19:13C 20:15A 21:16A 22:15C 23:16C 24:18A',
  ],
  [
    '12*',
    { ...SHARED, twoMatches: true, waves: 'ABCD' },
    16,
    '16:12A 17:12B 18:12C 19:12D 20:13A 21:13B 22:13C 23:13D 24:15A',
  ],
  ['12', SHARED, 17, '17:12B'],
  ['12', { ...SINGLE, twoMatches: true, waves: 'CD' }, 17, '17:12C'],
  ['0', SHARED, 17, '17:-'],
  ['1234', SINGLE, 16, undefined],
  ['12+*', SINGLE, 16, undefined],
])('%j with %o in box %i', (input, layout, matchNo, expected) => {
  expect(places(input, layout, matchNo)).toBe(expected)
})

test('matches against a bye take no target', () => {
  const byes = [17, 21]
  // The bye at 17 empties 16 too, and neither uses up a position, so 18 starts on 12.
  expect(places('12-', SINGLE, 16, byes)).toBe('16:- 17:- 18:12 19:13 20:- 21:- 22:14 23:15 24:16')
  // Typed in box 19, the filling still begins at 18, the first side of that match.
  expect(places('12-', SHARED, 19, byes)).toBe('18:12A 19:12B 20:- 21:- 22:13A 23:13B 24:14A 25:14B 26:15A')
  expect(fillTargets({ phase: 0, matchNo: 0, input: '12+', layout: SINGLE })).toHaveLength(2)
})

test.each([
  [12, '0012'],
  ['0012', '0012'],
  [0, ''],
  ['x', ''],
])('the target %j is stored as %j', (target, stored) => expect(padTarget(target)).toBe(stored))

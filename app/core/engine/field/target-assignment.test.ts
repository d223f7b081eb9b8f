/*
 * Checks how `assignTargets` shares out archers: the sizes of targets, their order and numbers,
 * who is left over, the letters of teams and the draw by seed. The helpers build candidates with
 * short codes, run the assignment and fold its flat list of places into one text for each target.
 * Options that a case leaves out come from the defaults, so a changed default can move the
 * expected values.
 */
import { expect, test } from 'vitest'
import { archerOn } from '../../../../tests/support/field'
import type { Candidate } from './assignment-groups'
import type { AssignmentOptions } from './assignment-options'
import { assignTargets } from './target-assignment'

const upTo = (count: number) => Array.from({ length: count }, (_, index) => index + 1)

/** So many archers of one club; without one, each is of his own. */
const archers = (count: number, name?: string, values: Partial<Candidate> = {}): Candidate[] =>
  upTo(count).map((number) => {
    // An empty name passes `??` and makes an archer without a club, whereas a missing one gives
    // `Club 3` to the third.
    const club = name ?? `Club ${number}`
    // The code is the last character of the club and the number: G2 for the second of G, 33 for
    // `Club 3`. `values` comes last, so that it can replace the code.
    return { ...archerOn(''), EnCode: `${club.at(-1)}${number}`, club, face: 1, ...values }
  })

/** Who stands on each target, in the order of the letters: `1: A1 B1`. */
function placed(candidates: Candidate[], options: Partial<AssignmentOptions>) {
  const codes = new Map(candidates.map(({ QuId, EnCode }) => [QuId, EnCode]))
  const { places, left } = assignTargets(candidates, options)
  const targets: Record<number, string> = {}
  for (const { QuId, QuTarget, QuLetter } of places) {
    targets[QuTarget] = `${targets[QuTarget] ?? ''}${QuLetter}:${codes.get(QuId)} `
  }
  // Integer keys of an object are listed in ascending order, so the targets come out by number,
  // whatever the order of the places.
  return { targets: Object.values(targets).map((text) => text.trim()), numbers: Object.keys(targets).map(Number), left }
}
/**
 * Counts the parts between blanks, so no code may contain a blank.
 */
const sizes = (candidates: Candidate[], options: Partial<AssignmentOptions>) =>
  placed(candidates, options).targets.map((text) => text.split(' ').length)

test('nobody shoots alone where a full target can spare somebody', () => {
  // Nine archers at four to a target need three, filled with 4, 4 and 1. No full target can take
  // the last archer, so the first gives up its first one, 11, who lands behind 99.
  expect(placed(archers(9), { mode: 'density' }).targets).toEqual([
    'A:22 B:33 C:44',
    'A:55 B:66 C:77 D:88',
    'A:99 B:11',
  ])
})

// Five of a club need three targets at two each; the fifth stays alone, because a target of two
// spares nobody. Relaxed, two targets hold 4 and 1, and one archer moves over: 3 and 2. Ten
// archers with `maximize` get five targets, but outside `density` the fullest is filled first and
// the empty ones are dropped.
test.each<[name: string, archers: Candidate[], options: Partial<AssignmentOptions>, sizes: number[]]>([
  ['nobody', [], {}, []],
  ['one archer', archers(1), {}, [1]],
  ['five of one club', archers(5, 'A'), {}, [2, 2, 1]],
  ['five of one club, whom nobody parts', archers(5, 'A'), { clubConstraint: 'relaxed' }, [3, 2]],
  ['ten who spread', archers(10), { mode: 'density', targetDensity: 'maximize' }, [2, 2, 2, 2, 2]],
  ['ten in the order of their lots', archers(10), { targetDensity: 'maximize' }, [4, 4, 2]],
  ['ten by category', archers(10), { mode: 'grouped', targetDensity: 'maximize' }, [4, 4, 2]],
  [
    'two categories, which never share a target',
    [...archers(2), ...archers(3, undefined, { EnClass: 'S2F' })],
    { mode: 'grouped' },
    [2, 3],
  ],
  [
    'two kinds of faces, which never share a target',
    [...archers(2), ...archers(3, undefined, { face: 2 })],
    {},
    [2, 3],
  ],
])('fills targets with %s', (_, candidates, options, expected) => {
  expect(sizes(candidates, options)).toEqual(expected)
})

test.each([
  ['ascending', ['', '70', '50', '9']],
  ['descending', ['9', '50', '70', '']],
] as const)('%s distances stand in the order %j', (distanceDirection, order) => {
  // Each archer bears his distance as his code. As texts, 9 would come after 70, so the expected
  // order shows that distances are compared as numbers.
  const candidates = ['50', '', '9', '70'].map((EvDistance) => ({ ...archers(1)[0]!, EnCode: EvDistance, EvDistance }))
  expect(placed(candidates, { distanceDirection }).targets).toEqual(order.map((distance) => `A:${distance}`))
})

// Twenty archers fill five targets. With room for three, 12 stand and 8 wait; a gap makes of four
// targets ceil(4 / 2) = 2, so 8 stand and 12 wait.
test.each<[options: Partial<AssignmentOptions>, numbers: number[], left: number]>([
  [{ totalTargets: 3, firstTarget: 21 }, [21, 22, 23], 8],
  [{ patrolGap: true, totalTargets: 4 }, [1, 3], 12],
  [{ patrolGap: true }, [1, 3, 5, 7, 9], 0],
])('with %j, the targets are %j and %i archers wait', (options, numbers, left) => {
  const result = placed(archers(20), options)
  expect([result.numbers, result.left.length]).toEqual([numbers, left])
})

test('clubs of three and of four shoot as teams, each on a letter of its own', () => {
  const teams = [...'ABCDE'].flatMap((club) => archers(3, club))
  const others = [...archers(4, 'F'), ...archers(2, 'G'), ...archers(1, '', { EnCode: 'alone' })]
  // Teams of three come in slices of four clubs, so E is left with a block of its own. Its archers
  // stay alone on their targets, since lone archers are joined only among those outside teams.
  expect(placed([...others, ...teams], { mode: 'team', letterOrder: 'acbd' }).targets).toEqual([
    'A:A1 C:B1 B:C1 D:D1',
    'A:A2 C:B2 B:C2 D:D2',
    'A:A3 C:B3 B:C3 D:D3',
    ...['A:E1', 'A:E2', 'A:E3'],
    ...['A:F1', 'A:F2', 'A:F3', 'A:F4'],
    'A:alone C:G1 B:G2',
  ])
})

test('the same seed draws the same places, whoever is asked first', () => {
  const candidates = archers(12)
  const draw = (seed: string, list = candidates) => placed(list, { seed }).targets
  // Lots hang on the seed and the archer's own data, not on his position in the list.
  expect(draw('7|1|random', candidates.toReversed())).toEqual(draw('7|1|random'))
  expect(draw('7|2|random')).not.toEqual(draw('7|1|random'))
})

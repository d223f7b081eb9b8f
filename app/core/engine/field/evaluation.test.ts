/*
 * Checks what `evaluateTarget` says of a target 5 for given archers, letters and reservations. The
 * first table covers states, issues and capacity, the second the clash of faces alone, and the
 * last test the reserved places. Most cases name just the values that matter and leave the rest to
 * `archerOn`.
 */
import { expect, test } from 'vitest'
import { archerOn, faceOf } from '../../../../tests/support/field'
import { lettersOf } from '../sessions/session-places'
import type { BoardArcher } from './board'
import { evaluateTarget, type TargetPlan } from './evaluation'

type Values = Partial<BoardArcher>

/** Archers on the letters given, each with what is said of him. */
const onLetters = (archers: Record<string, Values>) =>
  Object.entries(archers).map(([letter, values]) => archerOn(`5${letter}`, values))
/**
 * Takes up to four codes, which stand on A to D in the order given.
 */
const clubs = (...codes: string[]) => codes.map((clubCode, index) => archerOn(`5${'ABCD'[index]}`, { clubCode }))
const wide = { EnDoubleSpace: 1 }

// The first state sets the severity: a taken reservation comes before mixed distances, so that
// case is a warning although the second state is an error. A reserved place lowers the capacity
// only while it is empty: with D kept free, 4 - 1 = 3, and three archers fill the target. For the
// majority, 3 of 4 is more than half, but 2 of 4 is not. At the third distance 50 meets 60, while
// at the fourth the empty length is dropped and 30 stands alone.
test.each<[name: string, archers: BoardArcher[], expected: Partial<TargetPlan>, blocked?: Record<string, string>]>([
  ['nobody', [], { states: ['free'], severity: 'ok', capacity: 4, issues: [] }],
  ['all places but a reserved one', onLetters({ A: {}, B: {}, C: {} }), { state: 'full', capacity: 3 }, { D: '' }],
  ['a reservation beyond the letters', onLetters({ A: {}, B: {}, C: {} }), { state: 'free', capacity: 4 }, { E: 'x' }],
  [
    'somebody beside an archer who needs two places',
    onLetters({ A: wide, B: {} }),
    { state: 'reservedTaken', issues: [{ code: 'reservedTaken', letters: 'B' }] },
  ],
  [
    'two who need two places each',
    onLetters({ A: wide, B: wide }),
    { issues: [{ code: 'reservedTaken', letters: 'A, B' }] },
  ],
  [
    'two on one letter, who shoot at two distances',
    [archerOn('5A'), archerOn('5a', { EvDistance: '50' })],
    { state: 'sameLetter', states: ['sameLetter', 'mixedDistance', 'free'], distances: ['70', '50'] },
  ],
  [
    'two distances and a reserved place',
    onLetters({ A: {}, B: { EvDistance: '9' } }),
    { state: 'reservedTaken', severity: 'warning', states: ['reservedTaken', 'mixedDistance', 'free'] },
    { A: 'Coach' },
  ],
  [
    'archers who part at the third distance',
    onLetters({ A: { furtherDistances: ['60', '50', ''] }, B: { furtherDistances: ['60', '60', '30'] } }),
    { state: 'mixedDistance', distances: ['70'], issues: [{ code: 'mixedDistance', distances: '60 / 50' }] },
  ],
  ['an archer without a distance', onLetters({ A: {}, B: { EvDistance: '' } }), { state: 'free' }],
  ['one club', clubs('1', '1'), { state: 'singleClub' }],
  ['one club with the majority', clubs('1', '1', '1', '2'), { state: 'majorityClub' }],
  ['two clubs with two archers each', clubs('1', '1', '2', '2'), { state: 'full' }],
  ['somebody without a club', clubs('1', '1', ''), { state: 'free' }],
  ['a wheelchair', onLetters({ A: { EnWChair: 1 } }), { wheelchair: true }],
])('judges a target with %s', (_, archers, expected, blocked) => {
  // `toMatchObject` compares the named properties only, but arrays such as `states` must match in
  // full and in order.
  expect(evaluateTarget({ archers, letters: lettersOf(4), faceOf, blocked })).toMatchObject(expected)
})

// The numbers are those of `EnTargetFace`, not target types. Faces in different columns may
// differ, unless one of them takes the whole butt. Unknown ones are skipped, and archers without a
// letter are compared as if they stood in one column.
test.each<[name: string, faces: Record<string, number>, isClash: boolean]>([
  ['spots of recurve and compound archers', { A: 4, C: 5 }, false],
  ['spots and a full face in one column', { A: 4, C: 3 }, true],
  ['spots of two sizes in one column', { A: 4, C: 6 }, true],
  ['spots in one column and full faces in the other', { A: 6, B: 3, C: 6, D: 3 }, false],
  ['two target types that are like no other', { A: 7, C: 8 }, true],
  ['a face that takes the whole butt, and a smaller one', { A: 1, B: 2 }, true],
  ['faces that nobody knows', { A: 1, B: 0, C: 99 }, false],
  ['two faces of archers without a letter', { '': 4, ' ': 3 }, true],
])('%s: %j clash: %j', (_, faces, isClash) => {
  const archers = Object.entries(faces).map(([letter, EnTargetFace]) => archerOn(`5${letter}`, { EnTargetFace }))
  const { states } = evaluateTarget({ archers, letters: lettersOf(4), faceOf })
  // Looks through all states, since a clash need not be the first.
  expect(states.includes('wrongFace')).toBe(isClash)
})

// With three letters the archer on C would need a D that the session lacks, so nothing is reserved
// for him. The one on A needs B, where the reservation by hand wins.
test('a place that is reserved by hand keeps its label, and the last letter of three has no neighbour', () => {
  const archers = onLetters({ A: wide, C: wide })
  const { reserved } = evaluateTarget({ archers, letters: lettersOf(3), faceOf, blocked: { B: 'Coach' } })
  expect([...reserved]).toEqual([['B', { reason: 'manual', label: 'Coach' }]])
})

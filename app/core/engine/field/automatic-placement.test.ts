/*
 * Checks the automatic placing of archers on targets by its outcome and not by exact places. Two
 * tests use a course, where archers of one peg should stand together and the number of targets
 * limits how far that is possible. The last goes through three modes with many archers who differ
 * in distance, face and club, and lets `evaluateTarget` judge each target.
 */
import { expect, test } from 'vitest'
import { archerOn, faceOf, targetFaces, targets } from '../../../../tests/support/field'
import { groupBy } from '../../collections'
import { lettersOf } from '../sessions/session-places'
import type { AssignmentMode } from './assignment-options'
import { placeAutomatically } from './automatic-placement'
import type { Board } from './board'
import { evaluateTarget } from './evaluation'
import { parseFaceSettings } from './field-settings'

const faces = parseFaceSettings({})
const FIELD = { targetFaces, targets, isOnCourse: false, blocked: {}, faces, diTargets: '' }

test('on a course, groups of three or four shoot from one peg, though all faces are of one kind', () => {
  // Three pegs with the same face, told apart by their id alone.
  const pegs = [1, 2, 3].map((TfId) => ({ ...targetFaces[0]!, TfId }))
  // Gives 9, 13 and 25 archers to the three pegs. Each number can be split into threes and fours,
  // such as 13 into 4 + 3 + 3 + 3.
  const archers = Array.from({ length: 47 }, (_, index) =>
    archerOn('', { EnCode: `${index}`, EnTargetFace: index < 9 ? 1 : index < 22 ? 2 : 3, clubCode: `${index % 20}` }),
  )
  const session = { order: 1, name: '', targets: 24, perTarget: 4, firstTarget: 1 }
  const board = { ...FIELD, isOnCourse: true, targetFaces: pegs, session: 1, sessions: [session], archers }
  const places = placeAutomatically(7, board, 'random')
  const groups = [...groupBy(archers, ({ QuId }) => places.get(QuId)!.QuTarget).values()]
  // Both sizes must occur, and no other may.
  expect(new Set(groups.map(({ length }) => length))).toEqual(new Set([3, 4]))
  for (const group of groups) expect(new Set(group.map(({ EnTargetFace }) => EnTargetFace)).size).toBe(1)
})

// In the last row each peg has 33 archers and would need nine targets, 27 in all, so on 25 some
// pegs have to mix. With 96 archers, 32 a peg, 24 targets are enough, even when everybody is of
// one club.
test.each<[archers: number, clubs: number, mixed: number]>([
  [80, 0, 0],
  [94, 20, 0],
  [96, 1, 0],
  [99, 3, 2],
])('on 25 targets of a course, %i archers of %i clubs all find a place, %i times beside another peg', (...given) => {
  const [count, clubs, mixed] = given
  const pegs = [1, 2, 3].map((TfId) => ({ ...targetFaces[0]!, TfId }))
  // With 0 clubs the code is empty, so nobody has a club.
  const archers = Array.from({ length: count }, (_, index) =>
    archerOn('', { EnCode: `${index}`, EnTargetFace: 1 + (index % 3), clubCode: clubs ? `${index % clubs}` : '' }),
  )
  const session = { order: 1, name: '', targets: 25, perTarget: 4, firstTarget: 1 }
  const board = { ...FIELD, isOnCourse: true, targetFaces: pegs, session: 1, sessions: [session], archers }
  const places = placeAutomatically(7, board, 'random')
  // Target and letter together name a place; fewer different ones than archers would mean a shared
  // or missing place.
  expect(new Set(Array.from(places.values(), (place) => place.QuTarget + place.QuLetter)).size).toBe(count)
  const groups = [...groupBy(archers, ({ QuId }) => places.get(QuId)!.QuTarget).values()]
  const isMixed = (group: typeof archers) => new Set(group.map(({ EnTargetFace }) => EnTargetFace)).size > 1
  expect(groups.filter(isMixed).length).toBe(mixed)
})

test.each<AssignmentMode>(['random', 'grouped', 'team'])(
  'placed by %s, everybody has a target where distances and faces agree',
  (mode) => {
    // Indoors, where the event's face has 40 cm whether it is a full one or three spots.
    const archers = Array.from({ length: 500 }, (_, index) =>
      archerOn('', {
        EnCode: `${index}`,
        EnClass: index % 3 ? 'S1F' : 'S1H',
        EnTargetFace: 3 + (index % 4),
        EvDistance: index % 5 ? '18' : '25',
        furtherDistances: [index % 7 ? '18' : '15'],
        EnStatus: index % 50 ? 0 : 6,
        clubCode: `${index % 60}`,
      }),
    )
    const session = { order: 2, name: '', targets: 200, perTarget: 4, firstTarget: 21 }
    const board: Board = { ...FIELD, session: 2, sessions: [session], archers }
    const places = placeAutomatically(7, board, mode)
    // Keeps only those who got a place; the count at the end shows who was left out.
    const placed = archers.flatMap((archer) => {
      const place = places.get(archer.QuId)
      return place ? [{ ...archer, ...place }] : []
    })
    // The session begins at target 21, so any lower number is wrong as well.
    const wrong = [...groupBy(placed, ({ QuTarget }) => QuTarget)].filter(([target, archers]) => {
      const { states } = evaluateTarget({ archers, letters: lettersOf(4), faceOf })
      return !(target > 20) || states.some((state) => ['sameLetter', 'wrongFace', 'mixedDistance'].includes(state))
    })
    // Every fiftieth of the 500 has status 6, which makes ten without a place.
    expect(wrong).toEqual([])
    // Whoever has withdrawn needs no place.
    expect(places.size).toBe(490)
  },
)

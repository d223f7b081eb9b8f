/*
 * Turns a board into the input of `assignTargets` and its answer into a map of places by `QuId`.
 * Faces are first reduced to small numbers, so that archers with equal numbers can share a butt at
 * the distances shot, or share a peg on a course. Nothing is stored here.
 */
import { compareCodes } from '../../collections'
import { STATUS_WITHDRAWN } from '../registrations/licence-statuses'
import { MOST_ARCHERS_PER_TARGET } from '../sessions/session-places'
import type { AssignmentMode, preferredOptions } from './assignment-options'
import type { Board, Place } from './board'
import { compatibilityKey } from './face-compatibility'
import { createFaceResolver, distancesOf, type Face } from './faces'
import { assignTargets } from './target-assignment'

/** Numbers the kinds of faces that can share a butt, the smallest first; on a course, the pegs. */
function faceNumbers(board: Pick<Board, 'archers' | 'targetFaces' | 'targets' | 'isOnCourse'>) {
  const { archers, targetFaces, isOnCourse } = board
  const faceOf = createFaceResolver(board)
  const shot = distancesOf(archers)
  // On butts the key joins the compatibility keys of the distances shot, so two faces that match
  // at the first but differ at the second get different numbers. Target types 2 and 4 at 40 cm
  // both give `spots@40`.
  const keyOf = ({ key, faceId }: Face) =>
    isOnCourse ? key : shot.map((distance) => compatibilityKey(faceOf({ EnTargetFace: faceId }, distance)!)).join()
  const faces = targetFaces.flatMap(({ TfId }) => faceOf({ EnTargetFace: TfId }) ?? [])
  const sorted = faces
    .map((face) => ({ diameter: face.diameter, key: keyOf(face) }))
    .sort((one, other) => one.diameter - other.diameter || compareCodes(one.key, other.key))
  const keys = [...new Set(sorted.map(({ key }) => key))]
  // Numbers begin at 1, which leaves 0 for an archer whose face is not among the board's.
  const numbers = new Map(faces.map((face) => [face.faceId, keys.indexOf(keyOf(face)) + 1]))
  return (faceId: number) => numbers.get(faceId) ?? 0
}

/** Where each archer of a session is to stand; whoever is missing has withdrawn, or finds no target any more. */
export function placeAutomatically(
  tournamentId: number,
  board: Board,
  mode: AssignmentMode,
  preferred?: ReturnType<typeof preferredOptions>,
): Map<number, Place> {
  // `board.session` must be among `board.sessions`: destructuring throws otherwise.
  const { order, perTarget, targets, firstTarget } = board.sessions.find(({ order }) => order === board.session)!
  const faceNumber = faceNumbers(board)
  const { places } = assignTargets(
    board.archers
      .filter(({ EnStatus }) => EnStatus !== STATUS_WITHDRAWN)
      .map((archer) => ({
        ...archer,
        club: `${archer.clubName} ${archer.clubCode}`.trim(),
        face: faceNumber(archer.EnTargetFace),
      })),
    {
      ...preferred,
      mode,
      maxArchersPerTarget: Math.min(perTarget, MOST_ARCHERS_PER_TARGET),
      totalTargets: targets,
      firstTarget,
      // Groups of three or four walk the course together.
      isSpread: board.isOnCourse,
      patrolGap: board.isOnCourse && preferred?.patrolGap === true,
      seed: [tournamentId, order, mode].join('|'),
    },
  )
  // An archer without an entry here got no place, so callers have to expect gaps.
  return new Map(places.map(({ QuId, QuTarget, QuLetter }) => [QuId, { QuTarget, QuLetter }]))
}

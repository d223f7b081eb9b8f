/*
 * Counts the target faces that a competition needs. Each archer is spread out into one shot per
 * distance of the session, these are grouped by session and kind of face, and each group becomes a
 * line with the number of faces that hang, times the coefficient. The totals then add up the lines
 * of the same kind over the sessions.
 */
import { groupBy, sum } from '../../collections'
import type { DistanceInformationRow, SessionRow, TargetFacesRow, TargetsRow } from '../../db/schema'
import { readFace } from '../field/faces'
import { countHanging } from '../field/hanging-faces'
import { compareText } from '../names'
import { DISTANCES, type Distance } from '../ranking/distances'
import { STATUS_WITHDRAWN } from '../registrations/licence-statuses'
import type { ParticipantRow } from './participants'

interface FaceTables {
  target_faces: readonly Pick<TargetFacesRow, 'TfId' | 'TfName' | `Tf${'T' | 'W'}${Distance}`>[]
  targets: readonly TargetsRow[]
  sessions: readonly Pick<SessionRow, 'SesOrder' | 'SesAth4Target'>[]
  distance_info: readonly Pick<DistanceInformationRow, 'DiSession' | 'DiDistance' | 'DiType'>[]
}

interface Choice {
  /** How many of each face that hangs are used up. */
  coefficient?: number
  /** 0 for all. */
  session?: number
}

/** The distances that are shot in a session; without a plan, its first one. */
function distancesIn(rows: FaceTables['distance_info'], session: number): Distance[] {
  // Only rows of type Q or with a blank type count as the plan.
  const planned = rows.filter(({ DiSession, DiType }) => DiSession === session && (DiType === 'Q' || !DiType.trim()))
  const distances = DISTANCES.filter((distance) => planned.some(({ DiDistance }) => DiDistance === distance))
  return distances.length ? distances : [1]
}

/** How many faces of each kind the targets need. One that is shot at over several distances stays on the butt. */
export function targetFaceOrder(
  participants: readonly ParticipantRow[],
  { target_faces, targets, sessions, distance_info }: FaceTables,
  { coefficient: asked = 1, session = 0 }: Choice = {},
) {
  // Zero, a negative number or NaN falls back to 1. The answer contains the value that was really
  // used.
  const coefficient = asked > 0 ? asked : 1
  const faces = new Map(target_faces.map((row) => [row.TfId, row]))
  // An archer who has withdrawn still counts while holding a target; one without a target counts
  // unless withdrawn.
  const shooting = participants.filter(
    (archer) => (!session || archer.session === session) && (archer.target || archer.status !== STATUS_WITHDRAWN),
  )
  const shots = [...groupBy(shooting, (archer) => archer.session)].flatMap(([session, archers]) =>
    distancesIn(distance_info, session).flatMap((distance) =>
      archers.map((archer) => {
        // An unknown face falls back to the row with id 0. If that is missing too, the defaults
        // below apply and the name is a dash.
        const row = faces.get(archer.faceId) ?? faces.get(0)
        const { tarId = 0, diameter = 0, layout = 'quad' } = row ? readFace(row, targets, { distance }) : {}
        const face = row?.TfName.trim() || '—'
        return { session, distance, archer, face, type: tarId, size: diameter, layout }
      }),
    ),
  )

  // Faces of one name may be of different kinds.
  const faceOf = ({ face, type, size }: Pick<(typeof shots)[number], 'face' | 'type' | 'size'>) =>
    [face, type, size].join('|')
  // The session is part of the key, so the same face in two sessions makes two lines.
  const lines = [...groupBy(shots, (shot) => [shot.session, faceOf(shot)].join('|')).values()]
    .map((shots) => {
      const { session, face, type, size, layout } = shots[0]!
      // An archer who shoots at the same face over two distances has two shots here but must count
      // once.
      const archers = [...new Set(shots.map(({ archer }) => archer))]
      // "12A" becomes target 12 and letter A. Archers without a target are passed to
      // `countHanging` as a mere number.
      const places = archers
        .filter(({ target }) => target)
        .map(({ target }) => ({ QuTarget: Number.parseInt(target, 10), QuLetter: target.replace(/\d+/, '') }))
      // A session that is unknown or says 0 counts as four archers to a target.
      const perTarget = sessions.find(({ SesOrder }) => SesOrder === session)?.SesAth4Target || 4
      return {
        session,
        face,
        type,
        size,
        distances: [...new Set(shots.map(({ distance }) => distance))],
        archers: archers.length,
        targets: new Set(places.map(({ QuTarget }) => QuTarget)).size,
        quantity: Math.ceil(countHanging({ layout }, places, archers.length - places.length, perTarget) * coefficient),
      }
    })
    .sort(
      (a, b) =>
        a.session - b.session || a.distances[0]! - b.distances[0]! || compareText(a.face, b.face) || a.size - b.size,
    )
  // Adds quantities that are already rounded up: 5 hanging faces at a coefficient of 1.5 make 8 in
  // each of two sessions, so 16 in total and not 15.
  const totals = [...groupBy(lines, faceOf).values()]
    .map((lines) => {
      const { face, type, size } = lines[0]!
      return { face, type, size, quantity: sum(lines.map(({ quantity }) => quantity)) }
    })
    .sort((a, b) => compareText(a.face, b.face) || a.size - b.size)
  return { lines, totals, coefficient }
}

import { groupBy, sum } from '../../collections'
import type { DistanceInformationRow, TargetFacesRow } from '../../db/schema'
import { compareText } from '../names'
import { DISTANCES, type Distance } from '../ranking/distances'
import type { ParticipantRow } from './participants'

interface FaceTables {
  target_faces: readonly Pick<TargetFacesRow, 'TfId' | 'TfName' | `Tf${'T' | 'W'}${Distance}`>[]
  distance_info: readonly Pick<DistanceInformationRow, 'DiSession' | 'DiDistance' | 'DiType'>[]
}

interface Choice {
  /** How many faces each archer uses up. */
  coefficient?: number
  /** 0 for all. */
  session?: number
}

/** The distances that are shot in a session; without a plan, its first one. */
function distancesIn(rows: FaceTables['distance_info'], session: number): Distance[] {
  const planned = rows.filter(({ DiSession, DiType }) => DiSession === session && (DiType === 'Q' || !DiType.trim()))
  const distances = DISTANCES.filter((distance) => planned.some(({ DiDistance }) => DiDistance === distance))
  return distances.length ? distances : [1]
}

/** How many faces of each kind the targets need. */
export function targetFaceOrder(
  participants: readonly ParticipantRow[],
  { target_faces, distance_info }: FaceTables,
  { coefficient: asked = 1, session = 0 }: Choice = {},
) {
  const coefficient = asked > 0 ? asked : 1
  const faces = new Map(target_faces.map((row) => [row.TfId, row]))
  const chosen = participants.filter((archer) => !session || archer.session === session)
  const shots = [...groupBy(chosen, (archer) => archer.session)].flatMap(([session, archers]) =>
    distancesIn(distance_info, session).flatMap((distance) =>
      archers.map(({ faceId, target }) => {
        const row = faces.get(faceId) ?? faces.get(0)
        return {
          ...{ session, distance, target },
          face: row?.TfName.trim() || '—',
          type: row?.[`TfT${distance}`] ?? 0,
          size: row?.[`TfW${distance}`] ?? 0,
        }
      }),
    ),
  )

  // Faces of one name may be of different kinds.
  const faceOf = ({ face, type, size }: (typeof shots)[number]) => [face, type, size].join('|')
  const lines = [...groupBy(shots, (shot) => [shot.session, shot.distance, faceOf(shot)].join('|')).values()]
    .map((shots) => {
      const { target, ...line } = shots[0]!
      const targets = new Set(shots.filter(({ target }) => target).map(({ target }) => Number.parseInt(target, 10)))
      return {
        ...line,
        archers: shots.length,
        targets: targets.size,
        quantity: Math.ceil(shots.length * coefficient),
      }
    })
    .sort((a, b) => a.session - b.session || a.distance - b.distance || compareText(a.face, b.face) || a.size - b.size)
  const totals = [...groupBy(lines, ({ face, type, size }) => [face, type, size].join('|')).values()]
    .map((lines) => {
      const { face, type, size } = lines[0]!
      return { face, type, size, quantity: sum(lines.map(({ quantity }) => quantity)) }
    })
    .sort((a, b) => compareText(a.face, b.face) || a.size - b.size)
  return { lines, totals, coefficient }
}

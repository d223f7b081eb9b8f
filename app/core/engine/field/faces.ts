import type { EntriesRow, TargetFacesRow, TargetsRow } from '../../db/schema'
import { DISTANCES, type Distance } from '../ranking/distances'
import type { Board, BoardArcher } from './board'

/** One ring of a face: its diameter as a part of the face's, and its colour as six digits. */
export interface Zone {
  ratio: number
  color: string
}

/**
 * How a face hangs on a butt of 130 cm: one for the whole target, one for each column, three spots above each other for
 * each archer, or one face for each archer.
 */
export type FaceLayout = 'shared' | 'pair' | 'trispot' | 'quad'

/** The face that an archer shoots at. */
export interface Face {
  /** One kind of face in one size, or one peg. */
  key: string
  faceId: number
  tarId: number
  /** In centimetres. */
  diameter: number
  targetName: string
  /** Empty where nobody has given it one. */
  name: string
  label: string
  layout: FaceLayout
  /** The outermost first. */
  zones: Zone[]
}

const LETTERS = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ']
const COLOR = /^[0-9A-F]{6}$/

export function targetZones(target?: TargetsRow): Zone[] {
  if (!target) return []
  const columns = target as unknown as Record<string, number | string>
  return LETTERS.flatMap((letter) => {
    const size = Number(columns[`${letter}_size`])
    const color = String(columns[`${letter}_color`]).toUpperCase()
    return size > 0 && COLOR.test(color) ? [{ ratio: size / (target.TarFullSize || 100), color }] : []
  }).sort((one, other) => other.ratio - one.ratio)
}

function layoutOf(diameter: number, [outermost]: readonly Zone[]): FaceLayout {
  if (!outermost) return 'quad'
  const size = diameter * outermost.ratio
  if (size >= 100) return 'shared'
  if (size >= 65) return 'pair'
  return diameter && outermost.ratio <= 0.5 && diameter <= 60 ? 'trispot' : 'quad'
}

type FaceRow = Pick<TargetFacesRow, 'TfId' | 'TfName' | `Tf${'T' | 'W'}${Distance}`>

/**
 * A face as it hangs for a distance: as for the first, where nothing is said. On a course, those of one kind and size
 * stand for several pegs.
 */
export function readFace(
  row: FaceRow,
  targets: readonly TargetsRow[],
  { isOnCourse = false, distance = 1 }: { isOnCourse?: boolean; distance?: Distance } = {},
): Face {
  const { TfId, TfName } = row
  const tarId = row[`TfT${distance}`] || row.TfT1
  const diameter = row[`TfW${distance}`] || row.TfW1
  const target = targets.find(({ TarId }) => TarId === tarId)
  const zones = targetZones(target)
  const name = TfName.trim()
  return {
    key: isOnCourse ? `peg${TfId}` : `${tarId}@${diameter}`,
    faceId: TfId,
    tarId,
    diameter,
    targetName: target?.TarDescr ?? '',
    name,
    label: name || `${diameter} cm`,
    layout: layoutOf(diameter, zones),
    zones,
  }
}

/** Faces of one physical key are one thing to print and to pin up, however they are scored. */
export const physicalKey = ({ layout, diameter }: Face) => `${layout === 'trispot' ? 'spot' : layout}@${diameter}`

/** Answers the face of an archer at a distance, the first one where none is named. */
export type FaceResolver = (archer: Pick<EntriesRow, 'EnTargetFace'>, distance?: Distance) => Face | null

/** Each face is worked out once, however many archers shoot at it. */
export function createFaceResolver({
  targetFaces,
  targets,
  isOnCourse,
}: Pick<Board, 'targetFaces' | 'targets' | 'isOnCourse'>): FaceResolver {
  const rows = new Map(targetFaces.map((row) => [row.TfId, row]))
  const faces = new Map<string, Face>()
  return ({ EnTargetFace }, distance = 1) => {
    const row = rows.get(EnTargetFace)
    if (!row) return null
    const key = `${EnTargetFace}|${distance}`
    const face = faces.get(key) ?? readFace(row, targets, { isOnCourse, distance })
    faces.set(key, face)
    return face
  }
}

/** The distances that archers shoot, by their numbers. */
export const distancesOf = (archers: readonly Pick<BoardArcher, 'furtherDistances'>[]) =>
  DISTANCES.slice(0, Math.max(0, ...archers.map(({ furtherDistances }) => 1 + furtherDistances.length)))

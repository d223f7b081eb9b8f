import type { EntriesRow, TargetFacesRow, TargetsRow } from '../../db/schema'
import type { Board } from './board'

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

/** A face as it hangs for the first distance. On a course, those of one kind and size stand for several pegs. */
export function readFace(row: TargetFacesRow, targets: readonly TargetsRow[], isOnCourse = false): Face {
  const { TfId, TfName, TfT1, TfW1 } = row
  const target = targets.find(({ TarId }) => TarId === TfT1)
  const zones = targetZones(target)
  const name = TfName.trim()
  return {
    key: isOnCourse ? `peg${TfId}` : `${TfT1}@${TfW1}`,
    faceId: TfId,
    tarId: TfT1,
    diameter: TfW1,
    targetName: target?.TarDescr ?? '',
    name,
    label: name || `${TfW1} cm`,
    layout: layoutOf(TfW1, zones),
    zones,
  }
}

/** Faces of one physical key are one thing to print and to pin up, however they are scored. */
export const physicalKey = ({ layout, diameter }: Face) => `${layout === 'trispot' ? 'spot' : layout}@${diameter}`

export type FaceResolver = (archer: Pick<EntriesRow, 'EnTargetFace'>) => Face | null

/** Answers the face of an archer. Each one is worked out once, however many archers shoot at it. */
export function createFaceResolver({
  targetFaces,
  targets,
  isOnCourse,
}: Pick<Board, 'targetFaces' | 'targets' | 'isOnCourse'>): FaceResolver {
  const faces = new Map(targetFaces.map((row) => [row.TfId, readFace(row, targets, isOnCourse)]))
  return ({ EnTargetFace }) => faces.get(EnTargetFace) ?? null
}

import { compareCodes } from '../../collections'
import type { Face, FaceResolver } from './faces'
import { columnOf } from './places'

/** Pairs of Ianseo's target types that look the same on the butt: they are only scored differently. */
const FULL = 'full'
const SPOTS = 'spots'
const ALIKE: Record<number, string> = { 1: FULL, 3: FULL, 2: SPOTS, 4: SPOTS }

/** Faces can hang in one column of a butt exactly when their keys are equal. */
export const compatibilityKey = ({ tarId, diameter }: Face) => `${ALIKE[tarId] ?? tarId}@${diameter}`

interface Position {
  QuLetter: string
  EnTargetFace: number
}

/** Whether the faces of a target can share its butt, and if so their names, where they have any. */
export function resolveTargetFaceCompatibility(positions: readonly Position[], faceOf: FaceResolver) {
  const columns = new Map<number, string>()
  const names = new Set<string>()
  for (const position of positions) {
    const face = faceOf(position)
    if (!face) continue
    const [column, key] = [columnOf(position.QuLetter), compatibilityKey(face)]
    if ((columns.get(column) ?? key) !== key) return { compatible: false }
    columns.set(column, key)
    if (face.name) names.add(face.name)
  }
  return { compatible: true, label: [...names].sort(compareCodes).join(' + ') || undefined }
}

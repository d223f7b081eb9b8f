import type { BoardArcher } from './board'
import { resolveTargetFaceCompatibility } from './face-compatibility'
import type { FaceResolver } from './faces'

/** An expert plan tells the categories, too. */
export type PlanMode = 'standard' | 'expert'

type Archer = Pick<BoardArcher, 'EvDistance' | 'QuLetter' | 'EnTargetFace' | 'EnDivision' | 'EnClass' | 'EnSex'>

interface PlannedTarget {
  number: number
  archers: readonly Archer[]
}

/** What the archers of a target have in common; nothing where they differ. */
interface Common {
  distance: string
  face: string
  category: string
}

/** Targets side by side where the same is shot. */
export interface PlanSegment extends Common {
  start: number
  end: number
}

const distinct = (texts: readonly string[]) => [...new Set(texts.filter(Boolean))]

const SEXES: Record<number, string> = { 0: 'M', 1: 'W' }
const categoryOf = ({ EnDivision, EnClass, EnSex }: Archer) =>
  EnDivision.trim() + EnClass.trim() + (SEXES[EnSex] ?? EnSex)

function commonOf(archers: readonly Archer[], mode: PlanMode, faceOf: FaceResolver): Common {
  const distances = distinct(archers.map(({ EvDistance }) => EvDistance))
  const { label = '' } = resolveTargetFaceCompatibility(archers, faceOf)
  const categories = mode === 'expert' ? distinct(archers.map(categoryOf)) : []
  return {
    distance: distances.length === 1 ? distances[0]! : '',
    face: label.replace(/\s+/g, ' '),
    category: categories.length > 1 ? 'Mixed' : (categories[0] ?? ''),
  }
}

const isAlike = (one: Common, other: Common) =>
  one.distance === other.distance && one.face === other.face && one.category === other.category

/** As Ianseo keeps it: `1-4@70@RCLM@Face`, with nothing where something is not told. */
function segmentText({ start, end, distance, category, face }: PlanSegment) {
  const rest = category || face ? `@${category}@${face}` : ''
  return `${start}-${end}@${distance}${rest}`
}

interface PlanOptions {
  mode?: PlanMode
  faceOf: FaceResolver
}

/** What is shot where on the field, from who stands there. The targets come in their order. */
export function generateFopPlan(targets: readonly PlannedTarget[], { mode = 'standard', faceOf }: PlanOptions) {
  const segments: PlanSegment[] = []
  const warnings: string[] = []
  for (const { number, archers } of targets) {
    if (!archers.length) continue
    const common = commonOf(archers, mode, faceOf)
    if (!common.distance) warnings.push(`Target ${number}: inconsistent distance`)
    if (!common.face) warnings.push(`Target ${number}: no homogeneous target face`)
    if (!common.distance) continue
    const last = segments.at(-1)
    if (last?.end === number - 1 && isAlike(last, common)) last.end = number
    else segments.push({ start: number, end: number, ...common })
  }
  return { segments, diTargets: segments.map(segmentText).join(','), warnings }
}

import { groupBy } from '../../collections'
import type { Distance } from '../ranking/distances'
import type { BoardArcher } from './board'
import { resolveTargetFaceCompatibility } from './face-compatibility'
import { distancesOf, type FaceResolver, physicalKey } from './faces'
import { letterOf, type Reservation, reservedPlaces, sharedLetters } from './places'

type Severity = 'error' | 'warning' | 'ok'

/** What can be said of a target. Of all that holds, the first is shown. */
export const STATE_SEVERITY = {
  sameLetter: 'error',
  wrongFace: 'error',
  reservedTaken: 'warning',
  mixedDistance: 'error',
  singleClub: 'warning',
  majorityClub: 'warning',
  full: 'ok',
  free: 'ok',
} as const satisfies Record<string, Severity>
export type TargetState = keyof typeof STATE_SEVERITY
export const TARGET_STATES = Object.keys(STATE_SEVERITY) as TargetState[]

/** What is wrong with a target, with the letters or distances that it is about. */
export type TargetIssue =
  | { code: 'sameLetter' | 'reservedTaken'; letters: string }
  | { code: 'mixedDistance'; distances: string }
  | { code: 'wrongFace' }

type Archer = Pick<
  BoardArcher,
  ('QuLetter' | 'EnTargetFace' | 'EnWChair' | 'EnDoubleSpace' | 'clubCode') | ('EvDistance' | 'furtherDistances')
>

export interface TargetPlan<Placed extends Archer = Archer> {
  state: TargetState
  /** All that hold, the most important first. */
  states: TargetState[]
  severity: Severity
  issues: TargetIssue[]
  reserved: Map<string, Reservation<Placed>>
  /** How many archers have room, those who stand there among them. */
  capacity: number
  /** Those that are shot first, the longest before the others. */
  distances: string[]
  wheelchair: boolean
}

/** The lengths that archers shoot at the same time, the longest first. */
const lengthsAt = (archers: readonly Archer[], distance: Distance) =>
  [...new Set(archers.map(({ EvDistance, furtherDistances }) => [EvDistance, ...furtherDistances][distance - 1] ?? ''))]
    .filter(Boolean)
    .sort((one, other) => (Number(other) || 0) - (Number(one) || 0))

/** Faces of which one takes the whole butt, or that differ within a column. */
function isClash(archers: readonly Archer[], faceOf: FaceResolver) {
  const hanging = archers.flatMap((archer) => faceOf(archer) ?? [])
  const kinds = new Set(hanging.map(physicalKey))
  if (kinds.size > 1 && hanging.some(({ layout }) => layout === 'shared')) return true
  return !resolveTargetFaceCompatibility(archers, faceOf).compatible
}

function clubState(archers: readonly Archer[]): TargetState | undefined {
  if (archers.length < 2 || archers.some(({ clubCode }) => !clubCode)) return undefined
  const clubs = [...groupBy(archers, ({ clubCode }) => clubCode).values()]
  if (clubs.length === 1) return 'singleClub'
  return clubs.some(({ length }) => length > archers.length / 2) ? 'majorityClub' : undefined
}

interface Target<Placed> {
  archers: readonly Placed[]
  /** Those of the session. */
  letters: readonly string[]
  /** The places that are kept free by hand, with their labels. */
  blocked?: Readonly<Record<string, string>>
  faceOf: FaceResolver
}

/** Judges a target by who stands there. */
export function evaluateTarget<Placed extends Archer>({
  archers,
  letters,
  blocked,
  faceOf,
}: Target<Placed>): TargetPlan<Placed> {
  const reserved = reservedPlaces(archers, letters, blocked)
  const standing = archers.map(letterOf)
  const shot = distancesOf(archers)
  const lengths = shot.map((distance) => lengthsAt(archers, distance))
  const mixed = lengths.find(({ length }) => length > 1)
  const issues: TargetIssue[] = []
  const shared = sharedLetters(archers)
  if (shared.length) issues.push({ code: 'sameLetter', letters: shared.join(', ') })
  if (shot.some((distance) => isClash(archers, (archer) => faceOf(archer, distance))))
    issues.push({ code: 'wrongFace' })
  const taken = standing.filter((letter) => reserved.has(letter))
  if (taken.length) issues.push({ code: 'reservedTaken', letters: taken.join(', ') })
  if (mixed) issues.push({ code: 'mixedDistance', distances: mixed.join(' / ') })

  const capacity = letters.length - [...reserved.keys()].filter((letter) => !standing.includes(letter)).length
  const club = clubState(archers)
  const states: TargetState[] = [
    ...issues.map(({ code }) => code),
    ...(club ? [club] : []),
    archers.length && archers.length >= capacity ? 'full' : 'free',
  ]
  return {
    state: states[0]!,
    states,
    severity: STATE_SEVERITY[states[0]!],
    issues,
    reserved,
    capacity,
    distances: lengths[0] ?? [],
    wheelchair: archers.some(({ EnWChair }) => EnWChair === 1),
  }
}

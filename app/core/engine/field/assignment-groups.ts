import { groupBy } from '../../collections'
import type { AssignmentOptions } from './assignment-options'
import type { BoardArcher } from './board'
import { compare } from './order'

/** Somebody to place. */
export interface Candidate
  extends Pick<
    BoardArcher,
    'QuId' | 'EnCode' | 'EvDistance' | 'furtherDistances' | 'EnDivision' | 'EnClass' | 'EnSex'
  > {
  /** Empty where he has none. */
  club: string
  /** Faces of one number can share a butt; 0 stands for one that nobody knows. */
  face: number
}

/** Those who may share a target by what they shoot. */
export interface Field {
  /** The first one. */
  distance: string
  face: number
  archers: Candidate[]
}

export const categoryOf = ({ EnDivision, EnClass, EnSex }: Candidate) => `${EnDivision}|${EnClass}|${EnSex}`

const identityOf = ({ EnCode, QuId }: Candidate) => EnCode || String(QuId)
export const byIdentity = (one: Candidate, other: Candidate) => compare(identityOf(one), identityOf(other))

/** What is no number, such as an unknown distance, stands beside the longest ones. */
function compareDistances(one: string, other: string) {
  const [first, second] = [Number.parseFloat(one), Number.parseFloat(other)]
  if (Number.isNaN(first) || Number.isNaN(second)) {
    return Number(Number.isNaN(second)) - Number(Number.isNaN(first)) || compare(other, one)
  }
  return second - first
}

/** Those who shoot alike can share a target from the first distance to the last. */
export const shootingOf = ({ EvDistance, furtherDistances, face }: Candidate) =>
  [EvDistance, ...furtherDistances, face].join('|')

/** Those without a known face stand behind the others. */
const UNKNOWN_FACE = Number.MAX_SAFE_INTEGER

/** The archers by distance and face, in the order in which they stand on the field. */
export function fieldsOf(archers: readonly Candidate[], { distanceDirection }: AssignmentOptions): Field[] {
  const direction = distanceDirection === 'ascending' ? 1 : -1
  const groups = groupBy(archers.toSorted(byIdentity), shootingOf)
  return [...groups.values()]
    .map((archers) => ({ distance: archers[0]!.EvDistance, face: archers[0]!.face, archers }))
    .sort(
      (one, other) =>
        direction * compareDistances(one.distance, other.distance) ||
        (one.face || UNKNOWN_FACE) - (other.face || UNKNOWN_FACE),
    )
}

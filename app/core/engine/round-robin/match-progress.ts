import { sum } from '../../collections'
import { type SideEntry, setPoints } from './match-result'

/** How the matches of an event are shot. */
export interface PoolFormat {
  ends: number
  /** The most points of an end. */
  mostAnEnd: number
  /** Whether the better ends count, rather than all points together. */
  isOfSets: boolean
}

export type BothSides = readonly [SideEntry, SideEntry]

/** What decides a match so far: the set points of both sides, or their totals. */
export const scoresOf = ([one, other]: BothSides, { isOfSets }: Pick<PoolFormat, 'isOfSets'>): [number, number] =>
  isOfSets
    ? [sum(setPoints(one.ends, other.ends)), sum(setPoints(other.ends, one.ends))]
    : [sum(one.ends), sum(other.ends)]

/** Whether a match is decided for good: by a status, by its last end, or since nobody can catch up any more. */
export function isOver(sides: BothSides, format: PoolFormat): boolean {
  if (sides.some(({ irm }) => irm)) return true
  const left = format.ends - Math.min(...sides.map(({ ends }) => ends.length))
  const [a, b] = scoresOf(sides, format)
  return left <= 0 || Math.abs(a - b) > left * (format.isOfSets ? 2 : format.mostAnEnd)
}

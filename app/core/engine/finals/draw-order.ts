import { averages, byScore, type Scored, type Totals } from '../ranking/ranking'

/** An archer or a team as seeded, with what counts by now. */
export interface Seeded extends Totals {
  rank: number
  /** Above 0 for whoever was in a shoot-off for a place, the same for all of them. */
  so: number
  /** Whether the event, or its ranking, has lost this one since. */
  isGone: boolean
  /** Whether this one stands in a match. */
  isPlaced: boolean
}

/** Whether the qualification would seed a bracket otherwise than it was drawn. `seeded` has the best rank first. */
export function isReordered(
  seeded: readonly Seeded[],
  { first, last, isRunning }: { first: number; last: number; isRunning: boolean },
) {
  const merits = seeded.map((one): Scored => (isRunning ? averages(one) : one))
  return seeded.some((one, index) => {
    if (!one.rank || one.rank > last) return false
    // Whoever shot after the draw may rank within the cut, and yet has no match.
    if (one.isGone || (one.rank >= first && !one.isPlaced)) return true
    // Who lost a shoot-off stands before all others behind the cut, so that the next one alone tells nothing of them.
    return seeded.some((other, place) => {
      if (place <= index || !other.rank) return false
      const [merit, its] = [merits[index]!, merits[place]!]
      // Arrows decided between those who shot off, not their golds.
      const wereTied = one.so > 0 && other.so === one.so
      return wereTied ? its.score > merit.score : byScore(merit, its) > 0
    })
  })
}

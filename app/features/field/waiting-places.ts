import type { Place } from '../../core/engine/field/board'
import { evaluateTarget, type TargetState } from '../../core/engine/field/evaluation'
import type { ShownField } from './shown'

/** Beside others comes before a target of one's own, and that before standing among one's own club alone. */
const COSTS: Partial<Record<TargetState, number>> = { majorityClub: 1, singleClub: 3 }
const OWN_TARGET = 2
/** On a course, pegs mix only where no other place is left. */
const OTHER_PEG = 4
const IMPOSSIBLE: readonly TargetState[] = ['sameLetter', 'wrongFace', 'reservedTaken', 'mixedDistance']

/** Where those who wait can stand while everybody else stays in place; whoever is missing finds no target any more. */
export function placesForWaiting({ board, session, letters, targets, waiting, faceOf }: ShownField) {
  const standing = new Map(targets.map(({ number, archers }) => [number, archers]))
  const places = new Map<number, Place>()
  for (const archer of waiting) {
    let best: { place: Place; cost: number } | undefined
    for (const [QuTarget, archers] of standing) {
      const blocked = board.blocked[session.order]?.[QuTarget]
      for (const QuLetter of letters) {
        const place = { QuTarget, QuLetter }
        const { states } = evaluateTarget({ archers: [...archers, { ...archer, ...place }], letters, blocked, faceOf })
        if (states.some((state) => IMPOSSIBLE.includes(state))) continue
        const isMixed = board.isOnCourse && archers.some(({ EnTargetFace }) => EnTargetFace !== archer.EnTargetFace)
        const cost = archers.length
          ? Math.max(...states.map((state) => COSTS[state] ?? 0), isMixed ? OTHER_PEG : 0)
          : OWN_TARGET
        if (!best || cost < best.cost) best = { place, cost }
      }
    }
    if (!best) continue
    const { place } = best
    places.set(archer.QuId, place)
    standing.set(place.QuTarget, [...standing.get(place.QuTarget)!, { ...archer, ...place }])
  }
  return places
}

import { sum } from '../../collections'
import { arrowValue, cutIntoEnds, isShot, raiseStars } from '../scoring/arrows'
import { bothSides, type FinalsState, type Match, type MatchFormatColumns, type MatchRow, phaseOf } from './bracket'
import { roundBit } from './phases'

export interface MatchFormat {
  ends: number
  /** Arrows an end. */
  arrows: number
  /** Arrows a side shoots in one end of a shoot-off. */
  so: number
  /** The set points that win the match; 0 where the total counts. */
  winAt: number
  maxArrows: number
}

/** How a round is shot. */
export function arrowsParams(event: MatchFormatColumns, phase: number): MatchFormat {
  const format = event.EvMatchArrowsNo & roundBit(phase) ? 'EvElim' : 'EvFin'
  const ends = event[`${format}Ends`]
  const arrows = event[`${format}Arrows`]
  return {
    ends,
    arrows,
    so: event[`${format}SO`],
    winAt: event.EvMatchMode ? ends + 1 : 0,
    maxArrows: ends * arrows,
  }
}

export const formatOf = (state: FinalsState, [{ FinMatchNo }]: Match) => arrowsParams(state.event, phaseOf(FinMatchNo))

type SetPoints = [first: number, second: number]

/** Writes the set points of the ends that count. */
function scoreSets(match: Match, sets: readonly SetPoints[]) {
  for (const [index, side] of match.entries()) {
    const points = sets.map((set) => set[index]!)
    side.FinSetPointsByEnd = points.join('|')
    side.FinSetScore = sum(points)
    side.FinWinnerSet = points.filter((point) => point === 2).length
  }
}

/** Works out both sides' ends, sets and totals from their arrows. */
export function scoreArrows(state: FinalsState, match: Match) {
  const format = formatOf(state, match)
  const [first, second] = bothSides(match, (side) => {
    const ends = cutIntoEnds(side.FinArrowstring.trimEnd(), format.arrows).map((arrows) => ({
      total: arrowValue(arrows),
      doubtful: raiseStars(arrows, state.event.TarStars),
      isShot: isShot(arrows, format.arrows),
    }))
    side.FinSetPoints = ends.map(({ total }) => total).join('|')
    side.FinScore = sum(ends.map(({ total }) => total))
    return ends
  })
  if (!format.winAt) return

  // A doubtful arrow may yet be worth a point more: an end that hangs on one counts for nobody.
  const sets = first.flatMap((a, end): SetPoints[] => {
    const b = second[end]
    if (!b || !a.isShot || !b.isShot) return []
    if (a.total > b.total + b.doubtful) return [[2, 0]]
    if (b.total > a.total + a.doubtful) return [[0, 2]]
    return a.total === b.total && !a.doubtful && !b.doubtful ? [[1, 1]] : []
  })
  scoreSets(match, sets)
}

/** The totals of the ends in `FinSetPoints`; one that is not entered yet has none. */
export const endTotals = ({ FinSetPoints }: MatchRow) =>
  FinSetPoints.split('|').map((total) => (total.trim() ? Number(total) : undefined))

/** Works out the sets of a match whose end totals were entered. */
export function scoreEnds(state: FinalsState, match: Match) {
  const [first, second] = bothSides(match, endTotals)
  const sets = first.flatMap((a, end): SetPoints[] => {
    const b = second[end]
    if (a === undefined || b === undefined || (a === 0 && b === 0)) return []
    return [a > b ? [2, 0] : a < b ? [0, 2] : [1, 1]]
  })
  scoreSets(match, sets)
  // No archer can win that much: ends were entered that were never shot.
  const most = formatOf(state, match).ends + 2
  if (!state.team && match.some((side) => side.FinSetScore > most)) for (const side of match) side.FinSetScore = 0
}

/** Whether a total was announced as the result: it is not the sum of what was entered before. */
export const isAnnounced = (side: MatchRow) => side.FinScore !== sum(endTotals(side).map((total) => total ?? 0))

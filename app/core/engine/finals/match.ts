import { sum } from '../../collections'
import { arrowValue, cutIntoEnds, isShot, raiseStars } from '../scoring/arrows'
import {
  ahead,
  BYE,
  bothSides,
  type FinalsState,
  IRM,
  type Match,
  type MatchFormatColumns,
  type MatchRow,
  phaseOf,
  WON_SHOOT_OFF,
} from './bracket'
import { roundBit } from './phases'
import { shootOffWinner } from './shoot-off'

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
const endTotals = ({ FinSetPoints }: MatchRow) =>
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

/** Whether the score ends the match, if only for a shoot-off. */
export function isPlayed(match: Match, { ends, winAt, maxArrows }: MatchFormat): boolean {
  if (match.some((side) => side.FinTie === WON_SHOOT_OFF)) return true
  if (winAt) {
    return match.some((side) => side.FinSetScore >= winAt) || match.every((side) => side.FinSetScore === ends)
  }
  const isComplete = (side: MatchRow) => {
    if (isAnnounced(side)) return true
    if (side.FinArrowstring.trim()) return isShot(side.FinArrowstring, maxArrows)
    return endTotals(side).filter((total) => total !== undefined).length === ends
  }
  const areTotalsAlone = match.some((side) => side.FinScore) && match.every((side) => !side.FinSetPoints)
  return areTotalsAlone || match.every(isComplete)
}

function leaderOf({ event }: FinalsState, match: Match, { winAt }: MatchFormat): MatchRow | undefined {
  const [merits, others] = bothSides(match, (side) =>
    winAt
      ? [side.FinSetScore, side.FinTie]
      : [side.FinScore, side.FinTie, event.EvCheckGolds && side.FinGolds, event.EvCheckXNines && side.FinXNines],
  )
  return ahead(match, merits.map((merit, index) => merit - others[index]!).find(Boolean))
}

/** Whether a code loses the match whatever was scored; with the others the scores stand. */
const isOut = (code: number, team: boolean) => code !== IRM.disqualifiedForBehaviour && (team || code !== IRM.retired)

/** Marks a match that nobody has won; what was entered stays. */
export function leaveOpen(match: Match) {
  for (const side of match) {
    side.FinWinLose = 0
    if (side.FinTie === BYE) side.FinTie = 0
  }
}

function award(match: Match, winner: MatchRow, tie: number) {
  for (const side of match) {
    side.FinWinLose = side === winner ? 1 : 0
    side.FinTie = side === winner ? tie : 0
    if (tie !== BYE && side.FinTie !== WON_SHOOT_OFF) side.FinTbClosest = 0
  }
}

/** Finds the winner of a match from what its rows hold; nobody wins while it is open, or where both sides are out. */
export function evaluateMatch(state: FinalsState, match: Match) {
  leaveOpen(match)
  const format = formatOf(state, match)
  const [score, other] = bothSides(match, (side) => (format.winAt ? side.FinSetScore : side.FinScore))
  // A shoot-off only decides a level match; in the set system its point may count already.
  const isLevel = Math.abs(score - other) <= (format.winAt ? 1 : 0)
  if (!isLevel) for (const side of match) side.FinTie = 0

  const coded = match.find((side) => side.FinIrmType)
  const opponent = coded && match.find((side) => side !== coded)
  if (opponent?.FinIrmType) return
  if (opponent && isOut(coded!.FinIrmType, state.team)) return award(match, opponent, BYE)
  if (!isPlayed(match, format)) {
    // Whoever gives up before the end loses, however far ahead; phones have confirmed that, too.
    if (opponent && coded!.FinIrmType === IRM.retired) return award(match, opponent, 0)
    if (!coded && !match.every((side) => side.FinConfirmed)) return
  }

  const leader = leaderOf(state, match, format)
  if (leader) return award(match, leader, leader.FinTie)
  const winner = shootOffWinner(state, match, format.so)
  if (winner) {
    if (format.winAt) winner.FinSetScore += 1
    award(match, winner, WON_SHOOT_OFF)
  } else if (opponent) {
    // A level match is lost by whoever retired from it.
    award(match, opponent, 0)
  }
}

import { isShot } from '../scoring/arrows'
import { ahead, BYE, bothSides, type FinalsState, IRM, type Match, type MatchRow, WON_SHOOT_OFF } from './bracket'
import { endTotals, formatOf, isAnnounced, type MatchFormat } from './match'
import { shootOffWinner } from './shoot-off'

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

import { groupBy, sum } from '../../collections'
import type { RoundRobinLevelRow, RoundRobinMatchesRow, RoundRobinParticipantsRow } from '../../db/schema'

/** What is entered for one side of a match. */
export interface SideEntry {
  ends: number[]
  irm: number
}

type Rules = Pick<RoundRobinLevelRow, 'RrLevMatchMode' | 'RrLevWinPoints' | 'RrLevTiePoints'>

const BY_SETS = 1

/** Two set points for the better end, one each when both are equal. */
export const setPoints = (own: readonly number[], other: readonly number[]) =>
  own.slice(0, other.length).map((end, index) => 1 + Math.sign(end - other[index]!))

function columnsOf(own: SideEntry, other: SideEntry, { RrLevMatchMode, RrLevWinPoints, RrLevTiePoints }: Rules) {
  const points = setPoints(own.ends, other.ends)
  const otherPoints = setPoints(other.ends, own.ends)
  const difference = RrLevMatchMode === BY_SETS ? sum(points) - sum(otherPoints) : sum(own.ends) - sum(other.ends)
  const isDecidedByStatus = own.irm > 0 || other.irm > 0
  const isTie = !isDecidedByStatus && difference === 0
  const isWon = isDecidedByStatus ? !own.irm : difference > 0
  return {
    RrMatchSetPoints: own.ends.join('|'),
    RrMatchScore: sum(own.ends),
    RrMatchSetPointsByEnd: points.join('|'),
    RrMatchSetScore: sum(points),
    RrMatchWinLose: Number(isWon),
    RrMatchTie: Number(isTie),
    RrMatchRoundPoints: isTie ? RrLevTiePoints : isWon ? RrLevWinPoints : 0,
    RrMatchTieBreaker: difference,
    RrMatchIrmType: own.irm,
    RrMatchConfirmed: 1,
  }
}
type SideColumns = ReturnType<typeof columnsOf>

/** A match that nobody has shot. */
const UNPLAYED: SideColumns = {
  RrMatchSetPoints: '',
  RrMatchScore: 0,
  RrMatchSetPointsByEnd: '',
  RrMatchSetScore: 0,
  RrMatchWinLose: 0,
  RrMatchTie: 0,
  RrMatchRoundPoints: 0,
  RrMatchTieBreaker: 0,
  RrMatchIrmType: 0,
  RrMatchConfirmed: 0,
}

export const isEntered = ({ ends, irm }: SideEntry) => ends.length > 0 || irm > 0

/** What a match comes to for each side. */
export function matchResult([one, other]: readonly [SideEntry, SideEntry], rules: Rules): [SideColumns, SideColumns] {
  if (!isEntered(one) && !isEntered(other)) return [UNPLAYED, UNPLAYED]
  return [columnsOf(one, other, rules), columnsOf(other, one, rules)]
}

type MatchPoints = Pick<RoundRobinMatchesRow, 'RrMatchAthlete' | 'RrMatchRoundPoints' | 'RrMatchTieBreaker'>
type Participant = Pick<RoundRobinParticipantsRow, 'RrPartParticipant' | 'RrPartSourceRank' | 'RrPartLevelRank'>

/**
 * Ranks the teams of a group by their points and then by the difference. Who is level on both comes in the order that
 * the organiser has given, and without one in that of the seeds.
 */
export function rankGroup(matches: readonly MatchPoints[], participants: readonly Participant[]) {
  const results = groupBy(matches, ({ RrMatchAthlete }) => RrMatchAthlete)
  const teams = participants
    .filter(({ RrPartParticipant }) => RrPartParticipant > 0)
    .map((team) => {
      const own = results.get(team.RrPartParticipant) ?? []
      return {
        team,
        points: sum(own.map(({ RrMatchRoundPoints }) => RrMatchRoundPoints)),
        difference: sum(own.map(({ RrMatchTieBreaker }) => RrMatchTieBreaker)),
      }
    })
  const undecidedLast = ({ RrPartLevelRank }: Participant) => RrPartLevelRank || Number.POSITIVE_INFINITY
  const ranked = teams.sort(
    (a, b) =>
      b.points - a.points ||
      b.difference - a.difference ||
      Number(undecidedLast(a.team) > undecidedLast(b.team)) - Number(undecidedLast(a.team) < undecidedLast(b.team)) ||
      a.team.RrPartSourceRank - b.team.RrPartSourceRank,
  )
  return ranked.map(({ team, points, difference }, index) => ({
    RrPartParticipant: team.RrPartParticipant,
    RrPartPoints: points,
    RrPartTieBreaker: difference,
    RrPartGroupRank: index + 1,
    RrPartGroupRankBefSO: ranked.findIndex((other) => other.points === points && other.difference === difference) + 1,
  }))
}

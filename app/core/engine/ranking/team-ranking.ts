/*
 * Ranks the teams of an event and tells whether a rebuilt ranking differs from the stored one.
 * Results are brought into the shape that the shared ranking code takes, sorted, ranked there, and
 * put back under team keys. The comparison writes each ranked team as a line of text and compares
 * the two sets of lines.
 */
import type { EventsRow, TeamsRow } from '../../db/schema'
import { savedInPhase } from '../finals/phases'
import { averages, byScore, rankForBracket, type Totals } from './ranking'
import { teamKey } from './team-key'

type TeamResult = Pick<TeamsRow, 'TeCoId' | 'TeSubTeam' | 'TeScore' | 'TeGold' | 'TeXnine' | 'TeHits'>
type TeamRanks = Pick<TeamsRow, 'TeRank' | 'TeSO'>

const totalsOf = (team: TeamResult): Totals => ({
  score: team.TeScore,
  gold: team.TeGold,
  xnine: team.TeXnine,
  hits: team.TeHits,
})

/** Ranks the teams of an event by team key; a team without a point has no rank. */
export function rankTeamEvent(
  event: Pick<EventsRow, 'EvFinalFirstPhase' | 'EvNumQualified' | 'EvRunning'>,
  teams: readonly TeamResult[],
): Map<number, TeamRanks> {
  // Sub-team and club only settle the order of equal teams, so that the result doesn't depend on
  // the order of the rows.
  const ordered = teams
    .filter((team) => team.TeScore !== 0)
    .map((team) => {
      const { score, gold, xnine } = event.EvRunning === 1 ? averages(totalsOf(team)) : totalsOf(team)
      return { TeCoId: team.TeCoId, TeSubTeam: team.TeSubTeam, score, gold, xnine }
    })
    .sort((a, b) => byScore(a, b) || a.TeSubTeam - b.TeSubTeam || a.TeCoId - b.TeCoId)
  const bracket = event.EvFinalFirstPhase
    ? { first: 1, qualified: event.EvNumQualified, saved: savedInPhase(event.EvFinalFirstPhase) }
    : undefined
  return new Map(
    rankForBracket(ordered, bracket).map(({ rank, so }, index) => {
      // The ranks come back in the order of the sorted teams, so the index finds the team.
      const { TeCoId, TeSubTeam } = ordered[index]!
      return [teamKey(TeCoId, TeSubTeam), { TeRank: rank, TeSO: so }]
    }),
  )
}

type ComparedTeam = TeamResult & Pick<TeamsRow, 'TeTie' | 'TeSO' | 'TeRank'>

/** Whether the ranked teams of an event, with their results and shoot-off marks, are others than the stored ones. */
export function teamEventChanged(stored: readonly ComparedTeam[], rebuilt: readonly ComparedTeam[]): boolean {
  // A club's only team with 900 points from 108 arrows and a mark of -1 becomes
  // "1000,900,0,0,108,0,-1" for club 1. Sorting the lines makes the order of the rows irrelevant.
  const [before, after] = [stored, rebuilt].map((teams) =>
    teams
      .filter((team) => team.TeRank !== 0)
      .map((team) =>
        [teamKey(team.TeCoId, team.TeSubTeam), ...Object.values(totalsOf(team)), team.TeTie, team.TeSO].join(),
      )
      .sort()
      .join('|'),
  )
  return before !== after
}

/*
 * Tells which events of a competition are already in use. Each query takes the competition as its
 * one parameter and yields pairs of event code and team flag; `isOccupied` then looks an event up
 * among such rows.
 */
import type { EventsRow } from '../../db/schema'

/** Events in which somebody stands in a match or has a place. Each ? stands for the competition. */
export const OCCUPIED_EVENTS = [
  'SELECT DISTINCT FinEvent AS code, 0 AS team FROM Finals WHERE FinTournament = ? AND FinAthlete > 0',
  'SELECT DISTINCT TfEvent AS code, 1 AS team FROM TeamFinals WHERE TfTournament = ? AND TfTeam > 0',
  `SELECT DISTINCT RrMatchEvent AS code, RrMatchTeam AS team FROM RoundRobinMatches
   WHERE RrMatchTournament = ? AND RrMatchAthlete > 0`,
  `SELECT DISTINCT IndEvent AS code, 0 AS team FROM Individuals
   WHERE IndTournament = ? AND (IndRank > 0 OR IndRankFinal > 0)`,
  `SELECT DISTINCT TeEvent AS code, 1 AS team FROM Teams
   WHERE TeTournament = ? AND TeFinEvent = 1 AND (TeRank > 0 OR TeRankFinal > 0)`,
  'SELECT DISTINCT RarEvent AS code, RarTeam AS team FROM RunArcheryRank WHERE RarTournament = ? AND RarRank > 0',
]

type EventKey = Pick<EventsRow, 'EvCode' | 'EvTeamEvent'>

/**
 * The names must match the column aliases of the queries above.
 */
export interface OccupiedEvent {
  code: string
  /** 1 for a team event. */
  team: number
}

/**
 * Code and team flag are compared together, so an individual event does not count as occupied
 * because of a team event with the same code.
 */
export const isOccupied = (occupied: readonly OccupiedEvent[], { EvCode, EvTeamEvent }: EventKey) =>
  occupied.some(({ code, team }) => code === EvCode && team === EvTeamEvent)

/*
 * Finds the events whose ties hold up the bracket. Individuals and teams are read separately,
 * brought into one shape and grouped by event, so that the same tie search serves both. Only if
 * some event is tied does it ask who is still shooting, and it then drops the events where
 * somebody is.
 */
import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import type { EventsRow, IndividualsRow, TeamsRow } from '../../db/schema'
import { type PendingTie, pendingTies } from '../finals/seeding'
import { teamKey } from '../ranking/team-key'
import { readUnfinished } from './unfinished'

/** An event whose bracket cannot be drawn before its ties are settled. */
export interface TiedEvent {
  code: string
  name: string
  team: boolean
  ties: PendingTie[]
}

type WaitingEvent = Pick<
  EventsRow,
  'EvCode' | 'EvTeamEvent' | 'EvMixedTeam' | 'EvEventName' | 'EvFirstQualified' | 'EvNumQualified'
>
type Ranked = Pick<IndividualsRow, 'IndRank' | 'IndSO'> & { event: string; id: number }

/**
 * A rank of 0 means unranked and stays out. The id as second order keeps archers of equal rank in
 * the same sequence at each reading.
 */
const INDIVIDUALS = `
  SELECT IndEvent AS event, IndId AS id, IndRank, IndSO FROM Individuals
  WHERE IndTournament = ? AND IndRank > 0 ORDER BY IndRank, IndId`
const TEAMS = `
  SELECT TeEvent, TeCoId, TeSubTeam, TeRank, TeSO FROM Teams
  WHERE TeTournament = ? AND TeFinEvent = 1 AND TeRank > 0 ORDER BY TeRank, TeCoId, TeSubTeam`
type RankedTeam = Pick<TeamsRow, 'TeEvent' | 'TeCoId' | 'TeSubTeam' | 'TeRank' | 'TeSO'>

/**
 * A team is identified by its club and subteam together, so both go into the one key that stands
 * in for an archer's id.
 */
const ofTeam = ({ TeEvent, TeCoId, TeSubTeam, TeRank, TeSO }: RankedTeam): Ranked => ({
  event: TeEvent,
  id: teamKey(TeCoId, TeSubTeam),
  IndRank: TeRank,
  IndSO: TeSO,
})

/** The events whose archers have all finished, and that wait for a tie to be settled, by the stored ranks. Classification events take nobody by rank. */
export async function readTiedEvents(db: Database, tournamentId: number): Promise<TiedEvent[]> {
  const events = await db.query<WaitingEvent>(
    `SELECT EvCode, EvTeamEvent, EvMixedTeam, EvEventName, EvFirstQualified, EvNumQualified FROM Events
     WHERE EvTournament = ? AND EvFinalFirstPhase > 0 AND EvShootOff = 0 AND EvCodeParent = ''
     ORDER BY EvTeamEvent, EvProgr, EvCode`,
    [tournamentId],
  )
  const individuals = await db.query<Ranked>(INDIVIDUALS, [tournamentId])
  const teams = (await db.query<RankedTeam>(TEAMS, [tournamentId])).map(ofTeam)
  // The order matters: EvTeamEvent is the index below, 0 for individuals and 1 for teams.
  const ranked = [individuals, teams].map((rows) => groupBy(rows, ({ event }) => event))
  const tied = events.flatMap((event) => {
    const rows = ranked[event.EvTeamEvent]?.get(event.EvCode) ?? []
    const ties = pendingTies(event, new Map(rows.map((row) => [row.id, row])))
    return ties.length ? [{ event, ties }] : []
  })
  // Without ties the answer is known, which spares the reading of unfinished cards.
  if (!tied.length) return []
  // What is level after the first distance says nothing yet.
  const unfinishedIn = await readUnfinished(db, tournamentId)
  // Absent archers hold nothing up. An event with nobody unfinished passes too, as every is true
  // of an empty list.
  return tied
    .filter(({ event }) => unfinishedIn(event).every(({ isAbsent }) => isAbsent))
    .map(({ event: { EvCode, EvEventName, EvTeamEvent }, ties }) => ({
      code: EvCode,
      name: EvEventName || EvCode,
      team: EvTeamEvent === 1,
      ties,
    }))
}

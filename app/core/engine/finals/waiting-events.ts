/*
 * Ranks anew the events that have a bracket but no draw yet, and writes the result. The events are
 * picked first, then the changes are worked out once without a lock, and only if there are some,
 * again under the ranking lock, where one transaction saves them.
 */
import type { Database } from '../../db/database'
import type { EventsRow } from '../../db/schema'
import { loadCompetition, rankingLock } from '../ranking/qualification-ranking.store'
import { rerank } from '../ranking/reranking'
import { isSameCode } from '../rules/codes'

/**
 * Ranks the events that wait for their draw, since Ianseo may have changed scores: of one kind or of both, or the named
 * one alone. All others keep the ranks that they were drawn from.
 */
export async function rankWaiting(db: Database, tournamentId: number, team?: boolean, code?: string) {
  const events = await db.query<Pick<EventsRow, 'EvCode' | 'EvTeamEvent'>>(
    `SELECT EvCode, EvTeamEvent FROM Events
     WHERE EvTournament = ? AND EvShootOff = 0 AND EvFinalFirstPhase > 0 AND EvCodeParent = ''`,
    [tournamentId],
  )
  // A filter left undefined lets everything through.
  const isAsked = ({ EvCode, EvTeamEvent }: (typeof events)[number]) =>
    (team === undefined || EvTeamEvent > 0 === team) && (code === undefined || isSameCode(EvCode, code))
  const waiting = events.filter(isAsked)
  if (!waiting.length) return
  // Reads through the handle it is given, so the second call sees the data as it stands under the
  // lock.
  async function changes(db: Database) {
    const competition = await loadCompetition(db, tournamentId)
    if (!competition) return []
    const { events, eventClasses, individuals, teams, components } = competition
    // Code and kind are compared together, since an individual and a team event may bear the same
    // code.
    const isOf = (event: string, isTeam: boolean) =>
      waiting.some(({ EvCode, EvTeamEvent }) => EvCode === event && EvTeamEvent > 0 === isTeam)
    return rerank({
      ...competition,
      events: events.filter((row) => isOf(row.EvCode, row.EvTeamEvent > 0)),
      eventClasses: eventClasses.filter((row) => isOf(row.EcCode, row.EcTeamEvent > 0)),
      individuals: individuals.filter((row) => isOf(row.IndEvent, false)),
      teams: teams.filter((row) => isOf(row.TeEvent, true)),
      components: components.filter((row) => isOf(row.TcEvent, true)),
    })
  }
  // The first result only tells whether the lock is worth taking; it is not written, because
  // scores may change before the lock is held.
  if (!(await changes(db)).length) return
  await db.exclusive(async (db) => db.transaction(await changes(db)), rankingLock(tournamentId))
}

import type { Database } from '../../db/database'
import type { EventsRow } from '../../db/schema'
import { loadCompetition, rankingLock } from '../ranking/qualification-ranking.store'
import { rerank } from '../ranking/reranking'
import { isSameCode } from '../rules/codes'

/**
 * Ranks the events that wait for their draw, since Ianseo may have changed scores. All others keep the ranks that they
 * were drawn from.
 */
export async function rankWaiting(db: Database, tournamentId: number, team: boolean, code?: string) {
  const condition = 'EvTournament = ? AND EvTeamEvent = ? AND EvShootOff = 0 AND EvFinalFirstPhase > 0'
  const waiting = await db.query<Pick<EventsRow, 'EvCode'>>(
    `SELECT EvCode FROM Events WHERE ${condition} AND EvCodeParent = ''`,
    [tournamentId, Number(team)],
  )
  const codes = waiting.map(({ EvCode }) => EvCode).filter((each) => code === undefined || isSameCode(each, code))
  if (!codes.length) return
  async function changes(db: Database) {
    const competition = await loadCompetition(db, tournamentId)
    if (!competition) return []
    const { events, eventClasses, individuals, teams, components } = competition
    const isOf = (event: string, isTeam: boolean) => isTeam === team && codes.includes(event)
    return rerank({
      ...competition,
      events: events.filter((row) => isOf(row.EvCode, row.EvTeamEvent > 0)),
      eventClasses: eventClasses.filter((row) => isOf(row.EcCode, row.EcTeamEvent > 0)),
      individuals: individuals.filter((row) => isOf(row.IndEvent, false)),
      teams: teams.filter((row) => isOf(row.TeEvent, true)),
      components: components.filter((row) => isOf(row.TcEvent, true)),
    })
  }
  if (!(await changes(db)).length) return
  await db.exclusive(async (db) => db.transaction(await changes(db)), rankingLock(tournamentId))
}

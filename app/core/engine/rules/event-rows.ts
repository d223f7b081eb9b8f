import type { Database } from '../../db/database'
import { deleteFound } from '../../db/deletion'
import { noneWhereMissing } from '../../db/missing'
import type { EventsRow } from '../../db/schema'
import { deleteRows, matching, type RowValues, updateRows } from '../../db/statements'
import { valueFirstPhase } from '../finals/phases'
import { tournamentColumns } from '../tournaments/tournament-references'

type EventKey = Pick<EventsRow, 'EvCode' | 'EvTeamEvent' | 'EvTournament'>

/** What finds an event's rows in each table that has some. */
function rowsOfEvent({ EvCode: code, EvTeamEvent: team, EvTournament }: EventKey): Record<string, RowValues> {
  const keys: Record<string, RowValues> = {
    ...(team
      ? {
          TeamFinals: { TfEvent: code },
          TeamFinComponent: { TfcEvent: code },
          TeamFinComponentLog: { TfclEvent: code },
          // The others are teams of a category, which may have the same code.
          Teams: { TeEvent: code, TeFinEvent: 1 },
          TeamComponent: { TcEvent: code, TcFinEvent: 1 },
        }
      : {
          Finals: { FinEvent: code },
          Individuals: { IndEvent: code },
          Eliminations: { ElEventCode: code },
        }),
    FinSchedule: { FSEvent: code, FSTeamEvent: team },
    FinWarmup: { FwEvent: code, FwTeamEvent: team },
    RoundRobinLevel: { RrLevEvent: code, RrLevTeam: team },
    RoundRobinGroup: { RrGrEvent: code, RrGrTeam: team },
    RoundRobinGrids: { RrGridEvent: code, RrGridTeam: team },
    RoundRobinParticipants: { RrPartEvent: code, RrPartTeam: team },
    RoundRobinMatches: { RrMatchEvent: code, RrMatchTeam: team },
    RunArchery: { RaEvent: code, RaTeam: team },
    RunArcheryParticipants: { RapEvent: code, RapTeamEvent: team },
    RunArcheryRank: { RarEvent: code, RarTeam: team },
    Awards: { AwEvent: code, AwFinEvent: 1, AwTeam: team },
  }
  return Object.fromEntries(
    Object.entries(keys).map(([table, key]) => [table, { [tournamentColumns.get(table)!]: EvTournament, ...key }]),
  )
}

/** Deletes all that belongs to an event besides its own row and its links. */
export async function clearEvent(db: Database, event: EventKey) {
  for (const [table, key] of Object.entries(rowsOfEvent(event))) await deleteFound(db, deleteRows(table, key))
}

/** Whether somebody has shot in a match. */
const SHOT = {
  Finals: "FinScore > 0 OR FinSetScore > 0 OR TRIM(FinArrowstring) <> ''",
  TeamFinals: "TfScore > 0 OR TfSetScore > 0 OR TRIM(TfArrowstring) <> ''",
  RoundRobinMatches: 'RrMatchScore > 0 OR RrMatchSetScore > 0',
}

/** How many sides of matches have shot, in one event or in the whole competition. */
export async function countShotMatches(db: Database, tournamentId: number, event?: EventKey): Promise<number> {
  let count = 0
  for (const [table, shot] of Object.entries(SHOT)) {
    const key = event ? rowsOfEvent(event)[table] : { [tournamentColumns.get(table)!]: tournamentId }
    if (!key) continue
    const sql = `SELECT COUNT(*) AS shot FROM ${table} WHERE ${matching(key)} AND (${shot})`
    const [row] = await db.query<{ shot: number }>(sql, Object.values(key)).catch(noneWhereMissing)
    count += row?.shot ?? 0
  }
  return count
}

/** Takes back the draw of an event whose bracket gets another size, with the schedule of the rounds that it loses. */
export async function undraw(db: Database, event: EventsRow, classification: readonly EventsRow[]) {
  const matches = event.EvTeamEvent ? 'TeamFinals' : 'Finals'
  for (const each of [event, ...classification]) await deleteFound(db, deleteRows(matches, rowsOfEvent(each)[matches]!))
  for (const each of event.EvTeamEvent ? classification : []) {
    await deleteFound(db, deleteRows('Teams', rowsOfEvent(each).Teams!))
  }
  const { Teams, Individuals } = rowsOfEvent(event)
  const { sql, params } = Teams
    ? updateRows('Teams', { TeFinal: 0, TeRankFinal: 0 }, Teams)
    : updateRows('Individuals', { IndRankFinal: 0 }, Individuals!)
  await db.execute(sql, params)
  await dropLostRounds(db, event)
}

/** Deletes the schedule of the rounds that an event has no longer, and their warm-ups. */
export async function dropLostRounds(db: Database, event: EventKey & Pick<EventsRow, 'EvFinalFirstPhase'>) {
  const { FinSchedule = {}, FinWarmup = {} } = rowsOfEvent(event)
  // The round on phase p is played in the slots below 4p.
  const firstLost = 4 * valueFirstPhase(event.EvFinalFirstPhase)
  const lost = {
    sql: `${matching(FinSchedule)} AND FSMatchNo >= ?`,
    params: [...Object.values(FinSchedule), firstLost],
  }
  await deleteFound(db, {
    sql: `DELETE FROM FinWarmup WHERE ${matching(FinWarmup)} AND (? = 0 OR EXISTS (
      SELECT 1 FROM FinSchedule WHERE ${lost.sql} AND FSScheduledDate = FwDay AND FSScheduledTime = FwMatchTime))`,
    params: [...Object.values(FinWarmup), firstLost, ...lost.params],
  })
  await deleteFound(db, { sql: `DELETE FROM FinSchedule WHERE ${lost.sql}`, params: lost.params })
}

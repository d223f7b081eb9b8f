import type { Database } from '../../db/database'
import { SHOT } from '../ranking/drawn-brackets'

const PLAYED = [
  `SELECT 1 FROM Finals JOIN (SELECT FinEvent AS event, FinTournament AS tournament FROM Finals WHERE FinAthlete = ?)
     AS own ON event = FinEvent AND tournament = FinTournament
   WHERE ${SHOT.individual}`,
  `SELECT 1 FROM TeamFinComponent JOIN TeamFinals ON TfEvent = TfcEvent AND TfTournament = TfcTournament
   WHERE TfcId = ? AND ${SHOT.team}`,
]

/** Whether somebody stands, alone or in a team, in a bracket that is being shot. */
export async function isInPlayedBracket(db: Database, entryId: number): Promise<boolean> {
  for (const sql of PLAYED) if ((await db.query(`${sql} LIMIT 1`, [entryId])).length) return true
  return false
}

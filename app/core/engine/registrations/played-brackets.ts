import type { Database } from '../../db/database'

// A bracket that has arrows or a score. Byes are decided without any.
const PLAYED = [
  `SELECT 1 FROM Finals AS own JOIN Finals AS played
     ON played.FinEvent = own.FinEvent AND played.FinTournament = own.FinTournament
   WHERE own.FinAthlete = ? AND (played.FinScore > 0 OR played.FinSetScore > 0 OR TRIM(played.FinArrowstring) <> '')`,
  `SELECT 1 FROM TeamFinComponent JOIN TeamFinals ON TfEvent = TfcEvent AND TfTournament = TfcTournament
   WHERE TfcId = ? AND (TfScore > 0 OR TfSetScore > 0 OR TRIM(TfArrowstring) <> '')`,
]

/** Whether somebody stands, alone or in a team, in a bracket that is being shot. */
export async function isInPlayedBracket(db: Database, entryId: number): Promise<boolean> {
  for (const sql of PLAYED) if ((await db.query(`${sql} LIMIT 1`, [entryId])).length) return true
  return false
}

/*
 * Looks up the names behind ids or an event code. Each function answers with a list, so a missing
 * row gives an empty one.
 */
import type { Database } from '../../db/database'
import { placeholders } from '../../db/statements'
import { archerName } from '../names'

// Whom ids stand for. Whoever is gone is left out.

export async function archersNamed(db: Database, ids: readonly number[]): Promise<string[]> {
  const rows = await db.query<{ EnId: number; EnFirstName: string; EnName: string; EnCode: string }>(
    `SELECT EnId, EnFirstName, EnName, EnCode FROM Entries WHERE EnId IN (${placeholders(ids)})`,
    ids,
  )
  // Follows the order of the ids given, which the query does not promise.
  return ids.flatMap((id) => rows.filter(({ EnId }) => EnId === id).map(archerName))
}

export async function teamNamed(db: Database, club: number, subTeam = 0): Promise<string[]> {
  const rows = await db.query<{ name: string }>('SELECT CoName AS name FROM Countries WHERE CoId = ?', [club])
  // Sub-team 0 adds nothing; 2 turns "Club" into "Club 2".
  return rows.map(({ name }) => (subTeam ? `${name.trim()} ${subTeam}` : name.trim()))
}

export async function eventNamed(db: Database, tournamentId: number, code: unknown): Promise<string[]> {
  // Where several events share the code, the lowest EvTeamEvent wins.
  const sql =
    'SELECT EvEventName AS name FROM Events WHERE EvTournament = ? AND EvCode = ? ORDER BY EvTeamEvent LIMIT 1'
  const rows = typeof code === 'string' ? await db.query<{ name: string }>(sql, [tournamentId, code]) : []
  return rows.map(({ name }) => name.trim() || String(code))
}

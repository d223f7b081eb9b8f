import type { Database } from '../../../../core/db/database'
import { isMissingTableOrColumn } from '../../../../core/db/missing'

/** The organiser's team as earlier versions kept it, in a table that only they made. */
export async function readLegacyTeam(db: Database): Promise<{ user: string; roles: string[] }[]> {
  try {
    const rows = await db.query<{ TeamUser: string; TeamRoles: string }>('SELECT TeamUser, TeamRoles FROM MwAppTeam')
    return rows.filter((row) => row.TeamUser).map((row) => ({ user: row.TeamUser, roles: row.TeamRoles.split(',') }))
  } catch (error) {
    if (isMissingTableOrColumn(error)) return []
    throw error
  }
}

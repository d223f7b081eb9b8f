import type { Database } from '../../../../core/db/database'
import { noneWhereMissing } from '../../../../core/db/missing'

/** The organiser's team as earlier versions kept it, in a table that only they made. */
export async function readLegacyTeam(db: Database): Promise<{ user: string; roles: string[] }[]> {
  const rows = await db
    .query<{ TeamUser: string; TeamRoles: string }>("SELECT TeamUser, TeamRoles FROM MwAppTeam WHERE TeamUser <> ''")
    .catch(noneWhereMissing)
  return rows.map((row) => ({ user: row.TeamUser, roles: row.TeamRoles.split(',') }))
}

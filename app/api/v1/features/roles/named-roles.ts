/*
 * Loads the competitions once and returns a function that can name any number of assignments
 * without another query.
 */
import type { Database } from '../../../../core/db/database'
import type { TournamentRow } from '../../../../core/db/schema'
import type { OwnRoles } from '../../../../core/engine/access/profile.operations'
import type { RoleAssignment } from '../../../../core/engine/access/sign-in-state'

type Named = Pick<TournamentRow, 'ToId' | 'ToCode' | 'ToName' | 'ToWhenFrom'>

/** Tells roles with the names of their competitions. Those on one that is gone are left out. */
export async function createNaming(db: Database) {
  const rows = await db.query<Named>('SELECT ToId, ToCode, ToName, ToWhenFrom FROM Tournament')
  const tournaments = new Map(rows.map((row) => [row.ToId, row]))
  return (assignments: readonly RoleAssignment[]): OwnRoles[] =>
    assignments.flatMap(({ tournamentId, roles, chief }) => {
      const found = tournaments.get(tournamentId)
      // An id of 0 stands for all competitions and has no row, so it is kept with empty code, name
      // and date. An id such as 12 without a row is dropped.
      if (tournamentId && !found) return []
      const { ToCode: code = '', ToName: name = '', ToWhenFrom = '' } = found ?? {}
      return [{ tournamentId, code, name, from: ToWhenFrom.slice(0, 10), roles, chief }]
    })
}

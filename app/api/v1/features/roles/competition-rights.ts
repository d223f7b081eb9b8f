import type { Database } from '../../../../core/db/database'
import { patternOf } from '../../../../core/engine/access/roles'
import { rankingLock } from '../../../../core/engine/ranking/qualification-ranking.store'
import { tournamentCode } from '../../../../core/engine/tournaments/tournament-code'
import { withAccountTables } from '../../lib/account-tables'
import { ACCOUNTS_LOCK } from '../auth/accounts.store'
import { createAppTokensStore } from '../pairing/app-tokens.store'
import { createRolesStore } from './roles.store'

// Rights are stored by the code of their competition: whoever changes or frees a code does it here, so that the next
// competition with that code inherits none.

async function endRulesFor(db: Database, code?: string) {
  const pattern = patternOf(code)
  if (pattern) await db.execute('DELETE FROM AclUserFeatures WHERE LOWER(AclUFPattern) = ?', [pattern.toLowerCase()])
}

/** Makes a change to a competition, and lets all rights on it follow its code. */
export const changeWithRights = <Result>(
  db: Database,
  tournamentId: number,
  change: (db: Database) => Promise<Result>,
): Promise<Result> =>
  withAccountTables(db).exclusive(async (db) => {
    const former = await tournamentCode(db, tournamentId)
    const result = await change(db)
    const code = await tournamentCode(db, tournamentId)
    if (code?.toLowerCase() === former?.toLowerCase()) return result
    const [from, to] = [patternOf(former), patternOf(code)]
    await endRulesFor(db, code)
    if (from && to) {
      const sql = 'UPDATE AclUserFeatures SET AclUFPattern = ? WHERE LOWER(AclUFPattern) = ?'
      await db.execute(sql, [to, from.toLowerCase()])
    }
    await createRolesStore(db).syncTournament(tournamentId)
    return result
  }, ACCOUNTS_LOCK)

/** Ends all rights on a competition and deletes it. */
export const deleteWithRights = <Result>(
  db: Database,
  tournamentId: number,
  remove: (db: Database) => Promise<Result>,
): Promise<Result> =>
  withAccountTables(db).exclusive(
    async (db) => {
      await endRulesFor(db, await tournamentCode(db, tournamentId))
      await createRolesStore(db).forgetTournament(tournamentId)
      await createAppTokensStore(db).endInvitations(tournamentId)
      return remove(db)
    },
    ACCOUNTS_LOCK,
    rankingLock(tournamentId),
  )

import type { Database } from '../../../../core/db/database'
import { tournamentCode } from '../../access/competitions'
import { createAppTokens } from '../app/app-tokens.store'
import { ACCOUNTS_LOCK } from '../auth/accounts.store'
import { createRolesStore } from './roles.store'

// Rights are stored by the code of their competition. Whatever changes or frees a code calls these in its transaction,
// so that the next competition with that code inherits none.

const endRulesFor = (db: Database, code: string) =>
  db.execute('DELETE FROM AclUserFeatures WHERE LOWER(AclUFPattern) = ?', [code.toLowerCase()])

/** Ends all rights on a competition that is about to be deleted. */
export const endCompetitionRights = (db: Database, tournamentId: number) =>
  db.exclusive(async (own) => {
    await createRolesStore(own).forgetTournament(tournamentId)
    await createAppTokens(own).endInvitations(tournamentId)
    await endRulesFor(own, (await tournamentCode(own, tournamentId)) ?? '')
  }, ACCOUNTS_LOCK)

/** Lets all rights on a competition follow its new code, which is already stored. */
export const moveCompetitionRights = (db: Database, tournamentId: number, formerCode: string) =>
  db.exclusive(async (own) => {
    const code = (await tournamentCode(own, tournamentId)) ?? ''
    if (code.toLowerCase() === formerCode.toLowerCase()) return
    await endRulesFor(own, code)
    await own.execute('UPDATE AclUserFeatures SET AclUFPattern = ? WHERE LOWER(AclUFPattern) = ?', [
      code,
      formerCode.toLowerCase(),
    ])
    await createRolesStore(own).syncTournament(tournamentId)
  }, ACCOUNTS_LOCK)

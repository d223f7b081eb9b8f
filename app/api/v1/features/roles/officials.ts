/*
 * Keeps referee roles in step with a competition's list of judges. `judgesOf` reads the list, and
 * `syncOfficials` first adds or updates roles for those on it, then withdraws roles from those who
 * are not, going by the `source` stored with each assignment.
 */
import type { Database } from '../../../../core/db/database'
import type { TournamentInvolvedRow } from '../../../../core/db/schema'
import { JUDGE_TYPES } from '../../../../core/engine/tournaments/official-input'
import { withAccountTables } from '../../lib/account-tables'
import { ACCOUNTS_LOCK, createAccountsStore } from '../auth/accounts.store'
import { createTeamAccount, fittingName, hasOtherRights, loginOf } from './people'
import { createRolesStore } from './roles.store'

/** A competition's judges by login. */
export async function judgesOf(db: Database, tournamentId: number) {
  const rows = await db.query<TournamentInvolvedRow>(
    `SELECT * FROM TournamentInvolved WHERE TiTournament = ? AND TiType IN (${Object.values(JUDGE_TYPES).join(', ')})`,
    [tournamentId],
  )
  const judges = new Map<string, { name: string; chief: boolean }>()
  for (const { TiCode, TiType, TiGivenName, TiName } of rows) {
    const login = loginOf(TiCode)
    if (!login) continue
    // A person may be listed more than once: one row as responsible is enough to make them chief,
    // whatever the order of the rows.
    const chief = TiType === JUDGE_TYPES.responsible || judges.get(login)?.chief === true
    judges.set(login, { chief, name: fittingName(`${TiGivenName} ${TiName}`) || login })
  }
  return judges
}

const OFFICIALS = 'officials'

/**
 * Makes the judges of a competition its referees, and ends what the list gave to those who left it. Roles that
 * somebody gave by hand stay. Answers the logins that changed.
 */
export const syncOfficials = (db: Database, tournamentId: number): Promise<string[]> =>
  withAccountTables(db).exclusive(async (db) => {
    const roles = createRolesStore(db)
    const judges = await judgesOf(db, tournamentId)
    const changed: string[] = []

    for (const [login, { name, chief }] of judges) {
      const account = (await createAccountsStore(db).find(login)) ?? (await createTeamAccount(db, login, name))
      const user = account.AclUsUser
      // `authAdmin` is tested separately because `hasOtherRights` answers false for an account
      // that already has managed roles, even an administrator's.
      if (account.AclUsAuthAdmin || (await hasOtherRights(db, account))) continue
      const held = (await roles.assignmentsFor(user)).find((assignment) => assignment.tournamentId === tournamentId)
      // Nothing is written when role and chief already agree, so the login is not reported as
      // changed.
      if (held?.roles.includes('referee') && held.chief === chief) continue
      // Roles already held are sent along, since this replaces the assignment. `source` names the
      // list only if nothing was held or the list gave it. Otherwise the withdrawal below would
      // also take roles given by hand.
      await roles.set({
        user,
        tournamentId,
        roles: [...(held?.roles ?? []), 'referee'],
        chief,
        name,
        by: OFFICIALS,
        source: !held || held.source === OFFICIALS ? OFFICIALS : undefined,
      })
      changed.push(user)
    }

    const given = (await roles.listForTournament(tournamentId))
      .flatMap(({ assignments }) => assignments)
      .filter((assignment) => assignment.tournamentId === tournamentId && assignment.source === OFFICIALS)
    // Only assignments on this very competition that came from the list get this far. An empty
    // role list ends them.
    for (const { user } of given.filter((assignment) => !judges.has(assignment.user.toUpperCase()))) {
      await roles.set({ user, tournamentId, roles: [], by: OFFICIALS })
      changed.push(user)
    }
    return changed
  }, ACCOUNTS_LOCK)

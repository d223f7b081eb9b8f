/*
 * Gives one account its roles on a competition, or takes them away. Both functions identify the
 * caller first, then look up the account, check it and write within one exclusive section under
 * `ACCOUNTS_LOCK`, so the checks still hold when the roles are stored. An account whose rights
 * come from elsewhere is answered with `unmanaged`, and only `assignRoles` has a way past that.
 */
import type { GivenRoles } from '../../../../core/engine/access/organiser-team.operations'
import { assignableRoles, rolesNamed, shippedMatrix } from '../../../../core/engine/access/roles'
import { requireSeen } from '../../../../core/engine/operations/seen'
import { codedError } from '../../../../core/errors'
import { recordOf } from '../../../../core/records'
import { requireCaller } from '../../access/caller'
import { textsOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { ACCOUNTS_LOCK, createAccountsStore } from '../auth/accounts.store'
import { createTeamAccount, fittingName, hasOtherRights, invalidLicence, loginOf, unknownRole } from './people'
import { createRolesStore } from './roles.store'

const unmanaged = () =>
  codedError(
    'UNMANAGED_ACCOUNT',
    "Ce compte a des droits écrits à la main : le propriétaire doit d'abord le convertir en rôles.",
    { status: 409 },
  )

/** Gives a person the roles that were sent, on one competition or on all (0). Only the owner converts other rights. */
export async function assignRoles(
  request: ApiRequest,
  tournamentId: number,
  typed: string,
  { roles: sent, chief, name: sentName, adopt, was }: GivenRoles,
) {
  const caller = await requireCaller(request)
  const roles = textsOf(sent)
  if (roles.includes('owner')) {
    throw codedError(
      'OWNER_NOT_ASSIGNABLE',
      "Le rôle propriétaire se donne depuis les utilisateurs de l'installation.",
      { status: 400 },
    )
  }
  if (roles.some((role) => !rolesNamed(shippedMatrix, role.trim()))) throw unknownRole('Rôle inconnu.')
  const name = fittingName(sentName)

  return request.tenantDb.exclusive(async (db) => {
    const found = await createAccountsStore(db).findTyped(typed)
    // `hasOtherRights` is skipped only when the owner sends `adopt` as exactly true. Anybody else
    // who sends it gets the 409 for such an account.
    if (found && !(caller.isOwner && adopt === true) && (await hasOtherRights(db, found))) throw unmanaged()
    // An existing account keeps its stored login, and what was typed becomes a login only for
    // somebody new.
    const user = found?.AclUsUser ?? loginOf(typed)
    if (!user) throw invalidLicence()
    if (!found) await createTeamAccount(db, user, name)
    const store = createRolesStore(db)
    const given = assignableRoles(shippedMatrix, roles)
    // `chief` counts only beside the referee role: `['scoring']` sent with `chief: true` is stored
    // with `chief` false.
    const next = { roles: given, chief: chief === true && given.includes('referee') }
    const held = (await store.assignmentsFor(user)).find((assignment) => assignment.tournamentId === tournamentId)
    // Compares what is stored now with what the sender saw. No assignment on this competition
    // counts as no roles and not chief.
    requireSeen({ roles: held?.roles ?? [], chief: held?.chief ?? false }, { ...next, was: recordOf(was) })
    const assignment = { user, tournamentId, ...next, name, by: caller.user }
    return (await store.set(assignment)) ?? { user, tournamentId, roles: [] }
  }, ACCOUNTS_LOCK)
}

export async function removeRoles(request: ApiRequest, tournamentId: number, typed: string) {
  const { user: by } = await requireCaller(request)
  return request.tenantDb.exclusive(async (db) => {
    const account = await createAccountsStore(db).findTyped(typed)
    // Without an account, text that cannot be a login gives 400, and a usable but unknown one
    // gives 404.
    if (!account && !loginOf(typed)) throw invalidLicence()
    if (!account) throw codedError('USER_NOT_FOUND', 'Aucun compte pour cette licence.', { status: 404 })
    if (await hasOtherRights(db, account)) throw unmanaged()
    const user = account.AclUsUser
    await createRolesStore(db).set({ user, tournamentId, roles: [], by })
    return { user, tournamentId, roles: [] }
  }, ACCOUNTS_LOCK)
}

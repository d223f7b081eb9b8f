import type { Database } from '../../../../core/db/database'
import type { AclUsersRow } from '../../../../core/db/schema'
import { ASSIGNABLE_ROLES } from '../../../../core/engine/access/roles'
import { codedError } from '../../../../core/errors'
import { deleteAccount } from '../auth/account-changes'
import { createAccountsStore, LOGIN_LENGTH, NAME_LENGTH, sanitizeUsername } from '../auth/accounts.store'
import { createRolesStore } from './roles.store'

export const fittingName = (name: unknown) => (typeof name === 'string' ? name.trim().slice(0, NAME_LENGTH) : '')

/** The login for somebody new in the team: the licence number, unless it cannot be one. */
export function loginOf(typed: string): string | undefined {
  const login = sanitizeUsername(typed.toUpperCase())
  return login && login.length <= LOGIN_LENGTH ? login : undefined
}

export const invalidLicence = () => codedError('INVALID_LICENCE', 'Numéro de licence invalide.', { status: 400 })

export const unknownRole = (message: string) =>
  codedError('UNKNOWN_ROLE', message, { status: 400, allowed: ASSIGNABLE_ROLES })

/** A new account, which its holder enters through a paired phone or a Marwen account. */
export async function createTeamAccount(db: Database, login: string, name: string): Promise<AclUsersRow> {
  await deleteAccount(db, login)
  return createAccountsStore(db).create(login, { AclUsName: name || login }, [])
}

/** Whether roles would take the place of rights that were given otherwise. */
export async function hasOtherRights(db: Database, { AclUsUser, AclUsAuthAdmin }: AclUsersRow): Promise<boolean> {
  if (await createRolesStore(db).isManaged(AclUsUser)) return false
  return Boolean(AclUsAuthAdmin) || createAccountsStore(db).hasRules(AclUsUser)
}

import type { Database } from '../../../../core/db/database'
import { assignableRoles, legacyNames, shippedMatrix } from '../../../../core/engine/access/roles'
import type { Fields } from '../../../../core/records'
import { recordsOf, textOf, textsOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { ACCOUNTS_LOCK, createAccountsStore } from '../auth/accounts.store'
import { createTeamAccount, fittingName, loginOf } from '../roles/people'
import { createRolesStore } from '../roles/roles.store'
import { createAppTokensStore } from './app-tokens.store'
import { requireAdmin } from './pairing'

/** Ends a person's access and keeps the account. What the owner disabled already stays the owner's to enable. */
async function shutOut(db: Database, user: string) {
  const [accounts, tokens] = [createAccountsStore(db), createAppTokensStore(db)]
  if ((await accounts.find(user))?.AclUsEnabled) await tokens.markShutOut(user)
  await accounts.setUserEnabled(user, false)
  await tokens.revokeUser(user)
  await tokens.endInvitationsFor(user)
}

/** Brings one person's account in line with the list; `seen` gathers the logins. */
async function saveMember(db: Database, member: Fields, by: string, seen: Set<string>) {
  const login = loginOf(textOf(member.licence))
  if (!login) return { licence: member.licence, status: 'invalid_licence' }
  const [accounts, store] = [createAccountsStore(db), createRolesStore(db)]
  const account = await accounts.find(login)
  const user = account?.AclUsUser ?? login
  seen.add(user)
  const name = fittingName(member.name) || user
  // An administrator may hold roles too, but no list shuts one out.
  if (account && (account.AclUsAuthAdmin || !(await store.isManaged(user)))) {
    return { licence: user, status: 'unmanaged' }
  }

  const roles = assignableRoles(shippedMatrix, textsOf(member.roles))
  if (!roles.length) {
    if (!account) return { licence: user, status: 'no_access' }
    await shutOut(db, user)
    await store.markManagedWithoutRole(user, name, by)
    return { licence: user, status: 'disabled' }
  }
  if (account) {
    await accounts.update(user, { AclUsName: name, AclUsEnabled: 1 })
    await createAppTokensStore(db).readmit(user)
  } else await createTeamAccount(db, user, name)
  await store.set({ user, tournamentId: 0, roles, name, by })
  return {
    licence: user,
    status: account ? 'updated' : 'created',
    roles: legacyNames(shippedMatrix, roles),
    assignedRoles: roles,
  }
}

/** Takes over the organiser's list of the team. With `prune`, whoever is missing from it is shut out. */
export async function saveOrganiserTeam(request: ApiRequest) {
  const by = await requireAdmin(request)
  const { members, prune } = request.body
  return request.tenantDb.exclusive(async (db) => {
    const seen = new Set<string>()
    const items: object[] = []
    for (const member of recordsOf(members)) items.push(await saveMember(db, member, by, seen))
    if (prune !== true) return { items }
    for (const user of await createRolesStore(db).managedUsernames()) {
      const account = await createAccountsStore(db).find(user)
      if (!account || account.AclUsAuthAdmin || seen.has(account.AclUsUser)) continue
      await shutOut(db, user)
      items.push({ licence: user, status: 'disabled' })
    }
    return { items }
  }, ACCOUNTS_LOCK)
}

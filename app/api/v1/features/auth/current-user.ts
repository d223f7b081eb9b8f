/*
 * Works out who is behind a request and what that person may do. The sign-in settings come first:
 * while sign-in is off, no session is looked up and the local user gets full access. Otherwise the
 * session's account decides, and without one the answer describes a visitor. The three outcomes
 * spread the same base state and override parts of it, so a field added there reaches all of them.
 */
import { accessOfPerson, actionsForRoles, allAccess, visitorAccess } from '../../../../core/engine/access/roles'
import { LOCAL_LOGIN, type RoleAssignment, type SignInState } from '../../../../core/engine/access/sign-in-state'
import type { ApiRequest } from '../../lib/request'
import { requireTables } from '../health/database-answer'
import { createRolesStore } from '../roles/roles.store'
import { createAccountLinksStore } from './account-links.store'
import { accountOf, createAccountsStore } from './accounts.store'
import { currentSettings } from './ianseo-login'
import { recoveryAccount } from './recovery'
import { currentAccount } from './session'

const LOCAL_USER = { user: LOCAL_LOGIN, name: 'Local access', enabled: true, authAdmin: true, virtual: true } as const
const OWNER: RoleAssignment = { tournamentId: 0, roles: ['owner'], chief: false }

/** Who works with the installation in this request. */
export async function currentUser(request: ApiRequest): Promise<SignInState> {
  const { tenantDb } = request
  const accounts = createAccountsStore(tenantDb)
  const rolesStore = createRolesStore(tenantDb)
  const matrix = await rolesStore.matrix()
  const { enabled, marwenLogin } = await currentSettings(request)
  const state = { authenticated: true, authRequired: enabled, setupRequired: false, rules: [], roles: [], marwenLogin }
  // Settings must be read before this, since reading them can itself turn sign-in on when Ianseo
  // asks for a login.
  if (!enabled) return { ...state, user: LOCAL_USER, access: allAccess(matrix) }

  const account = await currentAccount(request)
  if (!account) {
    // Accounts without an administrator among them still count as a first launch, so only the
    // number of administrators matters here.
    const setupRequired = !(await accounts.count()).admins
    if (setupRequired) await requireTables(request)
    return {
      ...state,
      authenticated: false,
      setupRequired,
      user: null,
      access: visitorAccess(matrix, setupRequired),
    }
  }
  const user = accountOf(account)
  const rules = await accounts.loadUserRules(user.user)
  // An administrator's stored assignments are not read: the owner role for tournament 0 stands in
  // for them, and the access below is full whatever the rules say.
  const held = user.authAdmin ? [OWNER] : await rolesStore.assignmentsFor(user.user)
  const roles = held.map((assignment) => ({ ...assignment, actions: actionsForRoles(matrix, assignment) }))
  return {
    ...state,
    user: {
      ...user,
      marwenLinked: await createAccountLinksStore(tenantDb).isLinked(user.user),
      recovery: user.user === (await recoveryAccount(tenantDb))?.AclUsUser,
    },
    rules,
    roles,
    access: user.authAdmin ? allAccess(matrix) : accessOfPerson(matrix, rules, roles),
  }
}

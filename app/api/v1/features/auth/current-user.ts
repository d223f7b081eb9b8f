import type { AclUsersRow } from '../../../../core/db/schema'
import type { AccessMap, RoleAssignment, SignInState } from '../../../../core/engine/sign-in-state'
import { codedError } from '../../../../core/errors'
import type { ApiRequest } from '../../lib/request'
import { accountOf, createAccountsStore } from './accounts.store'
import { createSignInSettings } from './sign-in-settings'

const LOCAL_USER = { user: 'local', name: 'Local access', enabled: true, authAdmin: true, virtual: true } as const
const FULL_ACCESS: AccessMap = { all: true, features: {}, actions: {} }
const NO_ACCESS: AccessMap = { features: {}, actions: {} }
const OWNER: RoleAssignment = { tournamentId: 0, roles: ['owner'], chief: false }

/** The login under which the request runs, empty for a stranger. */
export const sessionUsername = async (request: ApiRequest) => (await currentAccount(request))?.AclUsUser ?? ''

/** The account under which the request runs. A changed password and a disabled account end its sessions. */
export async function currentAccount({ session, tenantDb }: ApiRequest): Promise<AclUsersRow | undefined> {
  const entries = await session.read()
  const account = entries && (await createAccountsStore(tenantDb).find(entries.AUTH_User))
  return account?.AclUsEnabled && account.AclUsPwd && account.AclUsPwd === entries?.AUTH_Pwd ? account : undefined
}

/** Who works with the installation in this request. */
export async function currentUser(request: ApiRequest): Promise<SignInState> {
  const accounts = createAccountsStore(request.tenantDb)
  const { enabled, marwenLogin } = await createSignInSettings(request.tenantDb).read()
  const state = { authenticated: true, authRequired: enabled, setupRequired: false, rules: [], roles: [], marwenLogin }
  if (!enabled) return { ...state, user: LOCAL_USER, access: FULL_ACCESS }

  const account = await currentAccount(request)
  if (!account) {
    const setupRequired = !(await accounts.hasAdministrator())
    return {
      ...state,
      authenticated: false,
      setupRequired,
      user: null,
      access: setupRequired ? FULL_ACCESS : NO_ACCESS,
    }
  }
  const user = accountOf(account)
  const rules = await accounts.loadUserRules(user.user)
  return {
    ...state,
    user,
    rules,
    roles: user.authAdmin ? [OWNER] : [],
    access: user.authAdmin ? FULL_ACCESS : NO_ACCESS,
  }
}

const forbidden = (message: string) => codedError('FORBIDDEN', message, { status: 403 })

/** Lets an enabled administrator pass. */
export async function requireUserAdmin(request: ApiRequest) {
  const account = await currentAccount(request)
  if (!account) throw forbidden('Authentication required.')
  if (!account.AclUsAuthAdmin) throw forbidden('User administration rights required.')
}

/** Lets an administrator pass, and everybody while sign-in is off. */
export async function requireSettingsAdmin(request: ApiRequest) {
  const { enabled } = await createSignInSettings(request.tenantDb).read()
  if (enabled) await requireUserAdmin(request)
}

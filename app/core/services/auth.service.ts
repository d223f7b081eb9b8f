import { isPermitted } from '../engine/access/permission'
import { isActionAllowed, isActionAllowedOn, isFeatureAllowed } from '../engine/access/roles'
import type { AccessMap, SignIn, SignInAnswer } from '../engine/access/sign-in-state'
import type { Operation } from '../engine/operations/declare'
import { sendPageEvent } from '../page-events'
import type { AuthRepository } from '../repositories/auth.contract'
import { type DeviceAuthService, type DeviceFlow, pollDeviceFlowAccessToken } from './device-authorization'

interface AuthState extends SignIn {
  /** False until the first read has finished, successfully or not. */
  loaded: boolean
}

const NO_ACCESS: AccessMap = { features: {}, actions: {} }

/** The server lets nobody but owners at the accounts, whatever else somebody may do. */
export const canManageUsers = ({ user }: Pick<AuthState, 'user'>) => user?.authAdmin === true

/** Who is signed in, and what that person may open and do. */
export function createAuthService({
  repository,
  deviceAuthService,
}: {
  repository: AuthRepository
  /** The desktop has none. */
  deviceAuthService: DeviceAuthService | null
}) {
  let state: AuthState = {
    loaded: false,
    authenticated: false,
    authRequired: false,
    setupRequired: false,
    user: null,
    rules: [],
    roles: [],
    access: NO_ACCESS,
  }

  /** Takes over what an answer holds. Rights that it does not grant are gone. */
  function adopt(answer: SignInAnswer) {
    state = { ...state, ...answer, loaded: true, access: answer.access ?? NO_ACCESS }
    return state
  }

  /** An operation after which somebody else may be signed in, which menu and router are told. */
  const signing =
    <Args extends unknown[]>(operation: (...args: Args) => Promise<SignInAnswer>) =>
    async (...args: Args) => {
      adopt(await operation(...args))
      sendPageEvent('marwen:auth-changed', state)
      return state
    }

  async function refresh() {
    return adopt(await repository.getCurrentUser().catch(() => state))
  }

  /** An operation on accounts, the user's own perhaps among them. */
  const administering =
    <Args extends unknown[], Answer>(operation: (...args: Args) => Promise<Answer>) =>
    async (...args: Args) => {
      const answer = await operation(...args)
      await refresh()
      return answer
    }

  const getMarwenAccessToken = (flow: DeviceFlow = {}) => pollDeviceFlowAccessToken({ deviceAuthService, ...flow })
  const loginWithMarwenToken = signing(repository.loginWithMarwen)

  return {
    initialize: refresh,
    refresh,
    getState: () => state,
    canAccessFeature: (feature: string) => state.loaded && isFeatureAllowed(state.access, feature),
    canPerformAction: (action: string) => state.loaded && isActionAllowed(state.access, action),
    canPerformActionOn: (action: string, tournamentId: number) =>
      state.loaded && isActionAllowedOn(state, action, tournamentId),
    canAsk: (operation: Operation, code?: string) => state.loaded && isPermitted(state, operation, code),

    /** Whether this path must first go through the sign-in screen. */
    requiresGate: (path: string) =>
      path.split('?')[0] !== '/login' &&
      state.loaded &&
      (state.setupRequired || state.authRequired) &&
      !state.authenticated,

    login: signing(repository.login),
    logout: signing(repository.logout),
    setupFirstUser: signing(repository.setupFirstUser),
    setupWithMarwen: signing(repository.setupWithMarwen),
    resetRecoveryPassword: signing(repository.resetRecoveryPassword),
    disableAuthentication: signing(repository.disableAuthentication),

    getMarwenAccessToken,
    loginWithMarwenToken,
    loginWithMarwen: async (flow?: DeviceFlow) => loginWithMarwenToken(await getMarwenAccessToken(flow)),
    linkMarwenAccount: async (flow?: DeviceFlow) =>
      adopt(await repository.linkMarwenAccount(await getMarwenAccessToken(flow))),
    unlinkMarwenAccount: async () => adopt(await repository.unlinkMarwenAccount()),

    getRecoveryStatus: () => repository.getRecoveryStatus().catch(() => ({ resetAvailable: false, user: null })),

    getAclOptions: repository.getAclOptions,
    listUsers: repository.listUsers,
    updateAccount: administering(repository.updateAccount),
    saveUser: administering(repository.saveUser),
    deleteUser: administering(repository.deleteUser),
  }
}

export type AuthService = ReturnType<typeof createAuthService>

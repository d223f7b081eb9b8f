export interface User {
  /** The login. */
  user: string
  name: string
  /** Owns the installation. */
  authAdmin?: boolean
  /** Stands for open access while sign-in is switched off. */
  virtual?: boolean
}

export interface AccessMap {
  all?: true
  features: Record<string, boolean>
  actions: Record<string, boolean>
}

export interface AuthState {
  loaded: boolean
  authenticated: boolean
  authRequired: boolean
  setupRequired: boolean
  user: User | null
  access: AccessMap
}

const UNREAD_STATE: AuthState = {
  loaded: false,
  authenticated: false,
  authRequired: false,
  setupRequired: false,
  user: null,
  access: { features: {}, actions: {} },
}

/** Whoever works at this installation owns it. */
const OPEN_ACCESS_STATE: AuthState = {
  ...UNREAD_STATE,
  loaded: true,
  authenticated: true,
  access: { all: true, features: {}, actions: {} },
}

const grants = ({ access }: AuthState, kind: 'features' | 'actions', id: string) =>
  access.all === true || access[kind][id] === true

export const canManageUsers = (state: AuthState) =>
  state.user?.authAdmin === true || grants(state, 'actions', 'users.manage')

/** Who is signed in, and what that person may open and do. */
export function createAuthService() {
  let state = UNREAD_STATE

  async function refresh() {
    state = OPEN_ACCESS_STATE
    return state
  }

  return {
    initialize: refresh,
    refresh,
    getState: () => state,
    canAccessFeature: (feature: string) => state.loaded && grants(state, 'features', feature),
    canPerformAction: (action: string) => state.loaded && grants(state, 'actions', action),

    /** Whether this path must first go through the sign-in screen. */
    requiresGate: (path: string) =>
      path.split('?')[0] !== '/login' &&
      state.loaded &&
      (state.setupRequired || state.authRequired) &&
      !state.authenticated,

    async logout() {
      await refresh()
      window.dispatchEvent(new CustomEvent('marwen:auth-changed', { detail: state }))
      return state
    },
  }
}

export type AuthService = ReturnType<typeof createAuthService>

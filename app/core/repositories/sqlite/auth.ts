import type { SignInAnswer } from '../../engine/access/sign-in-state'
import { codedError } from '../../errors'
import type { RemoteAnswer, RemoteLink, RemoteSignIn } from '../../platform/desktop-api'
import type { AuthRepository } from '../auth.contract'

/** Whoever works at a computer of its own owns what is on it. */
const OPEN_ACCESS_STATE: SignInAnswer = {
  authenticated: true,
  authRequired: false,
  setupRequired: false,
  desktopLinked: false,
  user: null,
  rules: [],
  roles: [{ tournamentId: 0, roles: ['owner'], chief: false }],
  access: { all: true, features: {}, actions: {} },
}

const SIGNED_OUT_STATE: SignInAnswer = {
  authenticated: false,
  authRequired: true,
  setupRequired: false,
  desktopLinked: true,
  user: null,
  rules: [],
  roles: [],
  access: { features: {}, actions: {} },
}

/** Who is signed in, from what the host's link answered. */
async function stateOf(asked: Promise<RemoteAnswer<RemoteSignIn>>): Promise<SignInAnswer> {
  const answer = await asked
  if (!answer.ok) throw codedError(answer.code, answer.message || 'Sign-in failed.')
  const { linked, signedIn, state } = answer.data
  if (!linked) return OPEN_ACCESS_STATE
  return signedIn ? { ...state, desktopLinked: true } : SIGNED_OUT_STATE
}

/** Nobody signs in at a computer of its own. One that is linked to a web edition asks its accounts who they are. */
export function createAuthSqliteRepository({ remote }: { remote?: RemoteLink }): AuthRepository {
  const openAccess = async () => OPEN_ACCESS_STATE
  return {
    getCurrentUser: () => (remote ? stateOf(remote.authState()).catch(openAccess) : openAccess()),
    login: (credentials) => (remote ? stateOf(remote.authLogin(credentials)) : openAccess()),
    logout: () => (remote ? stateOf(remote.authLogout()) : openAccess()),

    // What follows belongs to the accounts of the web edition, and is done there.
    loginWithMarwen: openAccess,
    linkMarwenAccount: openAccess,
    unlinkMarwenAccount: openAccess,
    updateAccount: openAccess,
    setupFirstUser: openAccess,
    setupWithMarwen: openAccess,
    disableAuthentication: openAccess,
    getRecoveryStatus: async () => ({ resetAvailable: false, user: null }),
    resetRecoveryPassword: openAccess,
    getAclOptions: async () => ({ levels: [], features: [], suggestedProfiles: [] }),
    listUsers: async () => [],
    saveUser: async (user) => user,
    deleteUser: async () => ({ ok: true }),
  }
}

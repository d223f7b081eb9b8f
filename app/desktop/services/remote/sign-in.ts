import type { Database } from '../../../core/db/database'
import type { MwSyncUserRow } from '../../../core/db/schema'
import { deleteRows, updateRows, upsertRow } from '../../../core/db/statements'
import type { Credentials, SignInAnswer } from '../../../core/engine/access/sign-in-state'
import { codedError } from '../../../core/errors'
import type { RemoteSignIn } from '../../../core/platform/desktop-api'
import { parseRecord, recordOf } from '../../../core/records'
import type { LinkTokens } from './link-tokens'
import { hashOffline, matchesOffline } from './offline-passwords'
import { askWeb, dataIn, isUnanswered, offline } from './web-calls'

const LABEL_LENGTH = 80
const ACCOUNT_MILLISECONDS = 20_000

/** What the web answers who links a computer or signs in at one. */
export interface Issued {
  token: string
  tokenId: string
  user: { user: string; name?: string; authAdmin?: boolean }
  canCreate?: boolean
}

const loginFailed = (message: string) => codedError('LOGIN_FAILED', message)

/** Names an account; one whose user signs in in both ways has two. */
export const loginKey = (method: Credentials['method'], user: string) =>
  `${method === 'marwen' ? 'mw' : 'u'}:${user.trim().toLowerCase()}`

/** What the web takes for a sign-in: a password, or the access token that a Marwen account gets from its server. */
export const proofOf = async (credentials: Credentials) =>
  credentials.method === 'marwen'
    ? { accessToken: await accessTokenFor(credentials) }
    : { user: credentials.user.trim(), password: credentials.password }

async function accessTokenFor({ user, password, authBaseUrl = '' }: Credentials): Promise<string> {
  const response = await fetch(`${authBaseUrl.replace(/\/+$/, '')}/api/v1/auth/login`, {
    method: 'POST',
    headers: { Accept: 'application/json', 'Content-Type': 'application/json' },
    body: JSON.stringify({ email: user.trim(), password }),
    signal: AbortSignal.timeout(ACCOUNT_MILLISECONDS),
  }).catch(() => {
    throw offline()
  })
  const answer = recordOf(await response.json().catch(() => null))
  const token = recordOf(answer.data).accessToken ?? answer.accessToken
  if (response.ok && typeof token === 'string' && token) return token
  throw loginFailed('Compte Marwen : e-mail ou mot de passe incorrect.')
}

/** Who works at this computer, once that is linked to a web edition: known by the web, or by what was kept of it. */
export function createSignIn(db: Database, tokens: LinkTokens, deviceName: string) {
  let signedIn: { login: string; offline: boolean } | undefined

  const find = async (login: string): Promise<MwSyncUserRow | undefined> =>
    (await db.query<MwSyncUserRow>('SELECT * FROM MwSyncUser WHERE Login = ?', [login]))[0]

  async function authState(): Promise<RemoteSignIn> {
    if (!(await tokens.link())) return { linked: false }
    const person = signedIn && (await find(signedIn.login))
    if (!signedIn || !person) {
      signedIn = undefined
      return { linked: true, signedIn: false }
    }
    const state: SignInAnswer = {
      ...parseRecord(person.State),
      authenticated: true,
      authRequired: true,
      setupRequired: false,
      desktopLinked: true,
      offline: signedIn.offline,
    }
    return { linked: true, signedIn: true, state }
  }

  /** Keeps what somebody needs to sign in without the web, and signs him in. */
  async function remember(baseUrl: string, login: string, password: string, { token, tokenId, user }: Issued) {
    const known = await find(login)
    // Without his rights, every screen would stay shut once the web is away.
    const State = await askWeb(baseUrl, { method: 'GET', path: '/auth/me', token }).then(
      (answer) => JSON.stringify(dataIn(answer)),
      (error) => {
        if (known && known.State !== '{}') return known.State
        throw error
      },
    )
    const link = await tokens.link()
    const now = new Date().toISOString()
    const row = {
      Login: login,
      UserName: user.user,
      DisplayName: user.name ?? '',
      State,
      PasswordHash: await hashOffline(password),
      Token: await tokens.seal(token),
      TokenEncrypted: 1,
      TokenId: tokenId,
      LastLoginAt: now,
      VerifiedAt: now,
    }
    await db.transaction([upsertRow(db.dialect, 'MwSyncUser', row, ['Login'])])
    signedIn = { login, offline: false }
    // Once nobody signs with the former one any more.
    if (known?.TokenId && known.TokenId !== tokenId && known.TokenId !== link?.TokenId) await revoke(baseUrl, known)
  }

  /** Ends a pairing on the web; where nobody answers, it stays in the list of devices there. */
  async function revoke(baseUrl: string, sealed: Parameters<LinkTokens['open']>[0]) {
    const token = await tokens.open(sealed)
    if (token) await askWeb(baseUrl, { method: 'POST', path: '/app/logout', body: {}, token }).catch(() => {})
  }

  async function signInOffline(login: string, password: string) {
    const person = await find(login)
    if (!person) {
      const message =
        'Pas de connexion au Marwen web, et ce compte ne s’est jamais connecté sur ce poste : connectez-vous une première fois avec internet.'
      throw codedError('NEVER_SIGNED_IN', message)
    }
    if (!(await matchesOffline(password, person.PasswordHash))) {
      throw loginFailed('Identifiant ou mot de passe incorrect.')
    }
    await db.transaction([updateRows('MwSyncUser', { LastLoginAt: new Date().toISOString() }, { Login: login })])
    signedIn = { login, offline: true }
  }

  return {
    authState,
    remember,
    revoke,

    /** The login of who works here; empty where nobody has signed in. */
    async currentUser(): Promise<string> {
      return (signedIn && (await find(signedIn.login))?.UserName) ?? ''
    },

    async authLogin(credentials: Credentials): Promise<RemoteSignIn> {
      const { BaseUrl } = await tokens.requireLink()
      const { method, user = '', password = '' } = credentials
      if (!user.trim() || !password) throw loginFailed('Identifiant et mot de passe requis.')
      const login = loginKey(method, user)
      const deviceLabel = `Marwen desktop · ${deviceName} · ${user.trim()}`.slice(0, LABEL_LENGTH)
      try {
        const body = { ...(await proofOf(credentials)), deviceLabel }
        const issued = dataIn(await askWeb<Issued>(BaseUrl, { method: 'POST', path: '/app/desktop-link', body }))
        await remember(BaseUrl, login, password, issued)
      } catch (error) {
        if (!isUnanswered(error)) throw error
        await signInOffline(login, password)
      }
      return authState()
    },

    async authLogout() {
      signedIn = undefined
      return authState()
    },

    async authUsers() {
      const people = await db.query<MwSyncUserRow>('SELECT * FROM MwSyncUser ORDER BY LastLoginAt DESC')
      return people.map(({ Login, UserName, DisplayName, LastLoginAt, VerifiedAt }) => ({
        login: Login,
        user: UserName,
        name: DisplayName,
        method: Login.startsWith('mw:') ? ('marwen' as const) : ('password' as const),
        lastLoginAt: LastLoginAt,
        verifiedAt: VerifiedAt,
      }))
    },

    /** Forgets everybody, and answers whom. */
    async forgetAll() {
      const people = await db.query<MwSyncUserRow>('SELECT * FROM MwSyncUser')
      await db.transaction(people.map(({ Login }) => deleteRows('MwSyncUser', { Login })))
      signedIn = undefined
      return people
    },
  }
}
export type SignIn = ReturnType<typeof createSignIn>

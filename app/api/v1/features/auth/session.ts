import type { AclUsersRow } from '../../../../core/db/schema'
import { codedError } from '../../../../core/errors'
import type { BrowserSession, SessionEntries } from '../../lib/browser-sessions'
import { deviceTokenOf } from '../../lib/device-token'
import { type ApiRequest, oncePerRequest } from '../../lib/request'
import { requireTables } from '../health/database-answer'
import { createAppTokensStore } from '../pairing/app-tokens.store'
import { createAccountsStore } from './accounts.store'

const tokenInvalid = (message: string) => codedError('APP_TOKEN_INVALID', message, { status: 401 })

/** The account of the device that signs the request; none for a browser. */
export const bearerUser = oncePerRequest(async (request): Promise<AclUsersRow | undefined> => {
  const token = deviceTokenOf(request.headers)
  if (!token) return
  const login = await createAppTokensStore(request.tenantDb).resolve(token)
  if (!login) {
    await requireTables(request)
    throw tokenInvalid('This device is no longer paired with Marwen. Pair it again.')
  }
  const account = await createAccountsStore(request.tenantDb).find(login)
  if (!account?.AclUsEnabled) throw tokenInvalid('This account is disabled on Marwen.')
  return account
})

const entriesOf = ({ tenant }: ApiRequest, account: AclUsersRow): SessionEntries => ({
  AUTH_User: account.AclUsUser,
  AUTH_Pwd: account.AclUsPwd,
  AUTH_ENABLE: 1,
  AUTH_ROOT: account.AclUsAuthAdmin ? 1 : 0,
  tenant,
})

/** Lasts for one request and leaves no trace in a browser. */
function createPassingSession(signedIn: SessionEntries): BrowserSession {
  let entries: SessionEntries | undefined = signedIn
  const set = async (next?: SessionEntries) => {
    entries = next
  }
  return { read: async () => entries, start: set, update: set, keep() {}, end: set }
}

const sessionOf = oncePerRequest(async (request): Promise<BrowserSession> => {
  const account = await bearerUser(request)
  return account ? createPassingSession(entriesOf(request, account)) : request.session
})

export const signInAs = async (request: ApiRequest, account: AclUsersRow) =>
  (await sessionOf(request)).start(entriesOf(request, account))

/** Keeps the request's session signed in to its account, whose login or password has just changed. */
export const refreshSession = async (request: ApiRequest, account: AclUsersRow) =>
  (await sessionOf(request)).update(entriesOf(request, account))

/** Keeps whoever uses the browser signed in when it is closed. */
export const staySignedIn = async (request: ApiRequest) => (await sessionOf(request)).keep()

export const signOut = async (request: ApiRequest) => (await sessionOf(request)).end()

/** The account under which the request runs. A changed password and a disabled account end their sessions. */
export async function currentAccount(request: ApiRequest): Promise<AclUsersRow | undefined> {
  const entries = await (await sessionOf(request)).read()
  if (entries?.tenant !== request.tenant) return
  const account = await createAccountsStore(request.tenantDb).find(entries.AUTH_User)
  if (!account) await requireTables(request)
  return account?.AclUsEnabled && account.AclUsPwd === entries.AUTH_Pwd ? account : undefined
}

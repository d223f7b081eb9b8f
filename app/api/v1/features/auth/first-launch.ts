/*
 * Creates the first administrator, either from a typed login and password or from a Marwen
 * account. Both ways check that setup is still open, derive a login and a name, and hand them to
 * the same routine. That routine creates the account, turns sign-in on under the accounts lock,
 * then opens a session and brings Ianseo's login in line. The check for an existing administrator
 * runs twice: early to refuse cheaply, and again under the lock, where it decides.
 */
import type { Database } from '../../../../core/db/database'
import {
  ACL_COMPETITION,
  ACL_ISK_SERVER,
  ACL_MODULES,
  ACL_OUTPUT,
  ACL_PARTICIPANTS,
  ACL_QUALIFICATION,
  ACL_READ_WRITE,
} from '../../../../core/engine/access/access-rules'
import { textOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { requireTables } from '../health/database-answer'
import { deleteAccount } from './account-changes'
import { ACCOUNTS_LOCK, createAccountsStore, LOGIN_LENGTH, sanitizeUsername } from './accounts.store'
import { alignIanseo } from './ianseo-login'
import { fetchArcherProfile, fetchIdentity } from './marwen-account'
import { linkOwnIdentity, readAccessToken } from './marwen-identity'
import { hashPassword } from './passwords'
import { readRecoveryPassword } from './recovery'
import { invalid, refusal } from './refusals'
import { signInAs } from './session'
import { createSignInSettingsStore } from './sign-in-settings.store'

/** The owner needs no rules here; Ianseo's own pages go by them. */
const OWNER_RULES = [
  ...[ACL_COMPETITION, ACL_PARTICIPANTS, ACL_QUALIFICATION, ACL_OUTPUT, ACL_ISK_SERVER].map(
    (feature) => ({ feature, subFeature: '', level: ACL_READ_WRITE }) as const,
  ),
  { feature: ACL_MODULES, subFeature: 'marwen', level: ACL_READ_WRITE },
  { feature: ACL_MODULES, subFeature: 'marwen.users', level: ACL_READ_WRITE },
] as const

interface Owner {
  login: string
  name: string
  password: string
  /** The Marwen identity that signs in as the owner. */
  sub?: string
}

/** First launch lasts until there is an administrator, whatever other accounts exist. */
async function refuseOnceSetUp(db: Database) {
  if ((await createAccountsStore(db).count()).admins)
    throw refusal('Initial setup is already completed.', 'ALREADY_SET_UP')
}

async function requireFirstLaunch(request: ApiRequest) {
  await refuseOnceSetUp(request.tenantDb)
  await requireTables(request)
}

/** Of several people who try at the same moment, one becomes the owner. */
async function createOwner(request: ApiRequest, { login, name, password, sub }: Owner) {
  // Hashed before the lock is taken, so that others waiting for the accounts do not also wait for
  // the hash.
  const passwordHash = await hashPassword(password)
  const owner = await request.tenantDb.exclusive(async (db) => {
    // Another request may have finished setup between the first check and the moment this one got
    // the lock; without this second look there could be two owners.
    await refuseOnceSetUp(db)
    const accounts = createAccountsStore(db)
    if (await accounts.userExists(login)) throw invalid('This login is already used.', 'LOGIN_TAKEN')
    await deleteAccount(db, login)
    const account = await accounts.create(
      login,
      { AclUsName: name, AclUsPwd: passwordHash, AclUsEnabled: 1, AclUsAuthAdmin: 1 },
      [{ pattern: '*', featureRules: OWNER_RULES }],
    )
    // Throws if the identity already belongs to a different login, in which case the settings
    // below are not written.
    if (sub) await linkOwnIdentity(db, login, sub)
    const settings = createSignInSettingsStore(db)
    // The owner becomes the recovery account, the one that the current user's `recovery` flag is
    // compared with.
    await settings.write('recovery', login)
    await settings.turn('enabled', true)
    return account
  }, ACCOUNTS_LOCK)
  // Runs only once the locked work has succeeded, so a refused attempt gets no session. Aligning
  // Ianseo comes last and merely logs a failure: the owner stays created and signed in.
  await signInAs(request, owner)
  await alignIanseo(request, true)
}

/** Creates the owner without network. */
export async function setUp(request: ApiRequest) {
  await requireFirstLaunch(request)
  const login = sanitizeUsername(textOf(request.body.user))
  const password = textOf(request.body.password)
  // Checked after sanitizing, so a login of which nothing remains is refused like an empty one.
  if (!login || !password) throw invalid('Login and password are required.', 'LOGIN_UNUSABLE')
  if (login.length > LOGIN_LENGTH) throw invalid('User must be 16 characters or less.')
  await createOwner(request, { login, name: textOf(request.body.name).trim() || login, password })
}

/** Creates the owner for the holder of a Marwen account, with a password for the day without network. */
export async function setUpWithMarwen(request: ApiRequest) {
  await requireFirstLaunch(request)
  // Both inputs are validated before the first call to Marwen, so a password that is refused costs
  // no network request.
  const accessToken = readAccessToken(request.body.accessToken)
  const password = readRecoveryPassword(request.body.password)
  const { sub, email } = await fetchIdentity(accessToken)
  const profile = await fetchArcherProfile(accessToken, request.log)
  // The licence wins; without one, the part of the address before the @ is used in lower case, and
  // `owner` if sanitizing leaves nothing.
  const login = sanitizeUsername(profile?.licence || email.split('@')[0]!.toLowerCase()) || 'owner'
  // A derived login is cut to length where a typed one is refused: `carl.of.the.longest-name`
  // becomes `carl.of.the.long`, 16 characters.
  await createOwner(request, {
    login: login.slice(0, LOGIN_LENGTH),
    name: textOf(request.body.name).trim() || profile?.name || email,
    password,
    sub,
  })
}

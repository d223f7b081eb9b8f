/*
 * Signs browsers in, by local password or by Marwen identity, and lets people tie such an identity
 * to their account or remove it. Both ways in check their own switch in the settings, find an
 * enabled account or refuse, and end in signInAs, which writes the session. Linking and unlinking
 * start from ownAccount instead, so they need a session that already exists.
 */
import type { AclUsersRow } from '../../../../core/db/schema'
import { textOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { createAccountLinksStore } from './account-links.store'
import { createAccountsStore, LOGIN_LENGTH, sanitizeUsername } from './accounts.store'
import { limitAttempts } from './attempts'
import { currentSettings } from './ianseo-login'
import { fetchIdentity } from './marwen-account'
import { linkOwnIdentity, readAccessToken, resolveMarwenUser } from './marwen-identity'
import { ownAccount } from './own-account'
import { hashPassword, isOutdated, matchesPassword } from './passwords'
import { invalid, refusal } from './refusals'
import { signInAs } from './session'

/** The enabled account that the login and password belong to. Repeated failures are slowed down. */
export const checkPassword = (
  { tenantDb, address }: Pick<ApiRequest, 'tenantDb' | 'address'>,
  login: string,
  password: string,
): Promise<AclUsersRow | undefined> =>
  limitAttempts(sanitizeUsername(login).slice(0, LOGIN_LENGTH).toLowerCase(), address, async () => {
    const accounts = createAccountsStore(tenantDb)
    const account = await accounts.findTyped(login)
    // Runs without an account too, against a hash that belongs to nobody, so that an unknown login
    // takes as long to answer as a wrong password. That is why the account is looked at only
    // afterwards.
    const matches = await matchesPassword(password, account?.AclUsPwd)
    if (!account?.AclUsEnabled || !matches) return
    // The plain password is at hand only now, so an old hash is replaced here. The renewed row is
    // handed on because a session holds the stored hash and ends when the two differ.
    return isOutdated(account.AclUsPwd) ? accounts.renewHash(account, await hashPassword(password)) : account
  })

export async function login(request: ApiRequest) {
  const { body } = request
  // With sign-in off there is nothing to sign in to: no error, and no session is started.
  if (!(await currentSettings(request)).enabled) return
  // Spaces around the login are dropped, while those in a password count.
  const [user, password] = [textOf(body.user).trim(), textOf(body.password)]
  if (!user || !password) throw invalid('Login and password are required.')
  const account = await checkPassword(request, user, password)
  // One answer for an unknown login, a disabled account and a wrong password, so that it does not
  // tell which logins exist.
  if (!account) throw refusal('Invalid login or password.')
  await signInAs(request, account)
}

export async function loginWithMarwen(request: ApiRequest) {
  const accessToken = readAccessToken(request.body.accessToken)
  if (!(await currentSettings(request)).marwenLogin) {
    throw refusal(
      'La connexion avec un compte Marwen est désactivée sur cette installation : utilisez votre identifiant et votre mot de passe.',
      'MARWEN_LOGIN_OFF',
    )
  }
  const account = await resolveMarwenUser(request, accessToken)
  if (!account) throw refusal('No local account is linked to this Marwen identity yet.')
  await signInAs(request, account)
}

export async function linkMarwenAccount(request: ApiRequest) {
  // Comes before the token is read, so a paired device is refused whatever it sends.
  const { AclUsUser: login } = await ownAccount(request)
  const { sub } = await fetchIdentity(readAccessToken(request.body.accessToken))
  await linkOwnIdentity(request.tenantDb, login, sub)
}

export async function unlinkMarwenAccount(request: ApiRequest) {
  const { AclUsUser: login } = await ownAccount(request)
  await createAccountLinksStore(request.tenantDb).unlink(login)
}

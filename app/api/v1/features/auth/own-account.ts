import { codedError } from '../../../../core/errors'
import { textOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { deleteAccount, renameAccount } from './account-changes'
import { ACCOUNTS_LOCK, createAccountsStore, LOGIN_LENGTH, sanitizeUsername } from './accounts.store'
import { currentUser } from './current-user'
import { alignIanseo } from './ianseo-login'
import { hashPassword } from './passwords'
import { invalid, refusal } from './refusals'
import { bearerUser, currentAccount, refreshSession, signOut } from './session'
import { createSignInSettingsStore } from './sign-in-settings.store'

/** Federations number their archers in their own ways: some digits, with a letter perhaps. */
const LICENCE = /^[a-z]?\d{4,}[a-z]?$/i

const unknownCaller = () => refusal('Authentication required.')

/** The account of who is signed in with a browser. Whoever finds a paired phone must not gain more than the phone. */
export async function ownAccount(request: ApiRequest) {
  if (await bearerUser(request)) {
    throw codedError('SESSION_REQUIRED', 'Gérez votre profil depuis Marwen, pas depuis un appareil appairé.', {
      status: 403,
    })
  }
  const account = await currentAccount(request)
  if (!account) throw unknownCaller()
  return account
}

/** Changes login, name and password of who asks, as far as they are given. */
export async function updateAccount(request: ApiRequest) {
  const { AclUsUser: former, AclUsName, AclUsAuthAdmin } = await ownAccount(request)
  const { user = former, name = AclUsName } = request.body
  const password = textOf(request.body.password)
  const login = user === former ? former : sanitizeUsername(textOf(user))
  if (!login) throw invalid('User is required.', 'LOGIN_UNUSABLE')
  if (login.length > LOGIN_LENGTH) throw invalid('User must be 16 characters or less.')
  // Roles are given by licence number: whoever took a colleague's as his login would get them in his place.
  if (login !== former && !AclUsAuthAdmin && LICENCE.test(login)) throw invalid('This login is a licence number.')
  const changes = {
    AclUsName: textOf(name).trim() || login,
    ...(password ? { AclUsPwd: await hashPassword(password) } : {}),
  }
  const account = await request.tenantDb.exclusive(async (db) => {
    const accounts = createAccountsStore(db)
    const holder = await accounts.find(login)
    if (holder && holder.AclUsUser !== former) throw invalid('This login is already used.', 'LOGIN_TAKEN')
    if (login !== former) await renameAccount(db, former, login)
    return accounts.update(login, changes)
  }, ACCOUNTS_LOCK)
  if (!account) throw unknownCaller()
  await refreshSession(request, account)
}

/** Deletes the account of who asks. The last administrator confirms it, and leaves an installation without sign-in. */
export async function deleteCurrentAccount(request: ApiRequest, confirmed: boolean) {
  const { AclUsUser: login, AclUsAuthAdmin: isAdmin } = await ownAccount(request)
  const authDisabled = await request.tenantDb.exclusive(async (db) => {
    await deleteAccount(db, login)
    const isLast = Boolean(isAdmin) && !(await createAccountsStore(db).enabledAdminCount())
    if (isLast && !confirmed) {
      throw codedError(
        'LAST_ADMIN',
        "Vous êtes le dernier administrateur : supprimer ce compte désactive l'authentification de l'installation. Confirmez pour continuer.",
        { status: 409 },
      )
    }
    if (isLast) await createSignInSettingsStore(db).turn('enabled', false)
    return isLast
  }, ACCOUNTS_LOCK)
  if (authDisabled) await alignIanseo(request, false)
  await signOut(request)
  return { deleted: login, authDisabled, session: await currentUser(request) }
}

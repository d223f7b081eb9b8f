import { codedError, isCoded } from '../../../../core/errors'
import { textOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { del, get, patch, post, put } from '../../lib/routes'
import { createAccountsStore } from './accounts.store'
import { aclCatalogue } from './acl-catalogue'
import { currentUser } from './current-user'
import { setUp, setUpWithMarwen } from './first-launch'
import { disableAuthentication, readSignInSettings, saveSignInSettings } from './installation'
import { updateAccount } from './own-account'
import { recoveryStatus, resetRecoveryPassword } from './recovery'
import { signOut } from './session'
import { linkMarwenAccount, login, loginWithMarwen, unlinkMarwenAccount } from './sign-in'
import { deleteUser, requireUserAdmin, saveUser } from './user-administration'

type Failure = readonly [status: number, code: string]

/** Answers what the work refuses under the route's own codes. */
const failing =
  (refused: Failure, invalid: Failure, work: (request: ApiRequest) => Promise<unknown>) =>
  async (request: ApiRequest) => {
    const failures: Record<string, Failure | undefined> = { REFUSED: refused, FORBIDDEN: refused, INVALID: invalid }
    try {
      return await work(request)
    } catch (error) {
      const failure = isCoded(error) && failures[error.code]
      if (!failure) throw error
      const [status, code] = failure
      throw codedError(code, error.message, { status, reason: error.reason })
    }
  }

/** Does the work and answers who is signed in then. */
const signing = (work: (request: ApiRequest) => Promise<unknown>, refused: Failure, invalid = refused) =>
  failing(refused, invalid, async (request) => {
    await work(request)
    return currentUser(request)
  })

const administering =
  <Params>(work: (request: ApiRequest, params: Params) => Promise<unknown>) =>
  async (request: ApiRequest, params: Params) => {
    await requireUserAdmin(request)
    return work(request, params)
  }

export const auth = [
  get('/auth/me', currentUser),
  post('/auth/login', signing(login, [401, 'LOGIN_FAILED'])),
  post('/auth/logout', async (request) => {
    await signOut(request)
    return currentUser(request)
  }),
  post('/auth/marwen-login', signing(loginWithMarwen, [401, 'MARWEN_LOGIN_FAILED'])),
  post('/auth/marwen-link', signing(linkMarwenAccount, [400, 'MARWEN_LINK_FAILED'])),
  post('/auth/marwen-unlink', signing(unlinkMarwenAccount, [400, 'MARWEN_UNLINK_FAILED'])),
  patch('/auth/account', signing(updateAccount, [400, 'ACCOUNT_UPDATE_FAILED'])),

  post('/auth/setup', signing(setUp, [400, 'SETUP_FAILED'])),
  post('/auth/setup-marwen', signing(setUpWithMarwen, [409, 'SETUP_FAILED'], [400, 'SETUP_INVALID'])),
  post('/auth/disable', signing(disableAuthentication, [400, 'AUTH_DISABLE_FAILED'])),
  get('/auth/recovery', recoveryStatus),
  post(
    '/auth/recovery',
    signing(resetRecoveryPassword, [403, 'RECOVERY_RESET_DISABLED'], [400, 'RECOVERY_PASSWORD_INVALID']),
  ),

  get('/auth/settings', readSignInSettings),
  post('/auth/settings', failing([400, 'AUTH_SETTINGS_FAILED'], [400, 'AUTH_SETTINGS_FAILED'], saveSignInSettings)),

  get('/auth/acl-options', () => aclCatalogue),
  get(
    '/auth/users',
    administering(async ({ tenantDb }) => ({ items: await createAccountsStore(tenantDb).listUsers() })),
  ),
  post(
    '/auth/users',
    administering((request) => saveUser(request, textOf(request.body.user))),
  ),
  put(
    '/auth/users/:login',
    administering((request, { login: user }) => saveUser(request, user)),
  ),
  patch(
    '/auth/users/:login',
    administering((request, { login: user }) => saveUser(request, user)),
  ),
  del(
    '/auth/users/:login',
    administering((request, { login: user }) => deleteUser(request, user)),
  ),
]

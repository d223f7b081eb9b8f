/*
 * Declares the HTTP routes for signing in, the first launch, recovery, sign-in settings and the
 * administration of users, and binds each to the function that does the work. Wrappers add what
 * the routes share: one translates refusals into a route's own status and code, one answers with
 * the signed-in person afterwards, and one asks for a user administrator first. A request thus
 * passes its wrapper, then the work, and an error travels back through the same wrapper.
 */
import { del, get, patch, post, put } from '../../../../core/engine/operations/declare'
import { flag, needed, record, secret, text } from '../../../../core/engine/operations/fields'
import { codedError, isCoded } from '../../../../core/errors'
import { textOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { route } from '../../lib/routes'
import { aclCatalogue } from './acl-catalogue'
import { currentUser } from './current-user'
import { setUp, setUpWithMarwen } from './first-launch'
import { disableAuthentication, readSignInSettings, saveSignInSettings } from './installation'
import { updateAccount } from './own-account'
import { recoveryStatus, resetRecoveryPassword } from './recovery'
import { signOut } from './session'
import { linkMarwenAccount, login, loginWithMarwen, unlinkMarwenAccount } from './sign-in'
import { deleteUser, listAccounts, requireUserAdmin, saveUser } from './user-administration'

/**
 * The HTTP status and the error code with which a route answers one kind of refusal.
 */
type Failure = readonly [status: number, code: string]

/** Answers what the work refuses under the route's own codes. */
const failing =
  (refused: Failure, invalid: Failure, work: (request: ApiRequest) => Promise<unknown>) =>
  async (request: ApiRequest) => {
    // REFUSED and FORBIDDEN get the same answer, INVALID may get another. Recovery uses both: a
    // refused reset becomes 403 RECOVERY_RESET_DISABLED, an invalid password 400
    // RECOVERY_PASSWORD_INVALID.
    const failures: Record<string, Failure | undefined> = { REFUSED: refused, FORBIDDEN: refused, INVALID: invalid }
    try {
      // The await matters: without it a rejected promise would leave the try block before the
      // catch could translate it.
      return await work(request)
    } catch (error) {
      // Errors without a code, such as a broken database connection, and codes outside the table
      // are thrown on unchanged. A TOO_MANY_ATTEMPTS error, for instance, keeps its own status 429
      // and does not turn into a failed login.
      const failure = isCoded(error) && failures[error.code]
      if (!failure) throw error
      const [status, code] = failure
      // Status and code are replaced, while the message and the reason of the work stay, so a
      // caller can still tell refusals apart that share one code, as with NO_ADMINISTRATOR in the
      // sign-in settings.
      throw codedError(code, error.message, { status, reason: error.reason })
    }
  }

/** Does the work and answers who is signed in then. */
const signing = (work: (request: ApiRequest) => Promise<unknown>, refused: Failure, invalid = refused) =>
  failing(refused, invalid, async (request) => {
    // The work comes first, because currentUser has to see the session as the work leaves it.
    // Whatever the work returns is dropped. Both calls run inside failing, so a coded refusal from
    // currentUser is translated as well.
    await work(request)
    return currentUser(request)
  })

/**
 * Lets the work start after requireUserAdmin has passed; if that rejects, nothing has been
 * changed. Further arguments, such as the login in the path, are handed on untouched. No failing
 * surrounds these routes, so their errors keep the codes they were thrown with.
 */
const administering =
  <Args extends unknown[]>(work: (request: ApiRequest, ...args: Args) => Promise<unknown>) =>
  async (request: ApiRequest, ...args: Args) => {
    await requireUserAdmin(request)
    return work(request, ...args)
  }

/** Each of these checks by itself who asks. */
const open = { right: 'anybody', accounts: true } as const

/**
 * Shared by the first launch and the change of one's own account, so both declare the same limit.
 * The sign-in route takes plain text without it.
 */
const user = text({ maxLength: 16 })
const name = text({ maxLength: 100 })
/**
 * The minimum of 8 holds for recovery; the route for a first owner with a Marwen account repeats
 * it with a description of its own. Plain setup and the change of an account declare no minimum.
 */
const newPassword = secret({ minLength: 8 })
const accessToken = needed(text({ description: 'Given by the account server' }))
/**
 * Creating and changing an account take the same schema. On creation the login comes from the
 * body, on a change from the path, and both end in saveUser.
 */
const account = record({ $ref: '#/components/schemas/Account' })

/**
 * Routes in the order of an installation's life: signing in, first launch, recovery, settings,
 * then users. The entries for users go through administering, while the list of access rule
 * options is a constant and needs no request.
 */
export const auth = [
  route(
    get('/auth/me', {
      ...open,
      summary: 'Tell who is signed in, and what that person may open and do',
      answer: 'SignedIn',
    }),
    currentUser,
  ),
  route(
    post('/auth/login', {
      ...open,
      summary: 'Sign in with a password',
      description: 'Each wrong password makes the next attempts on the account wait longer.',
      takes: { user: needed(text()), password: needed(secret()) },
      answer: 'SignedIn',
    }),
    signing(login, [401, 'LOGIN_FAILED']),
  ),
  route(post('/auth/logout', { ...open, summary: 'Sign out', answer: 'SignedIn' }), async (request) => {
    // Signing out must finish before currentUser looks, or the answer would still show the old
    // person. There is no refusal to translate here, so the route does without signing.
    await signOut(request)
    return currentUser(request)
  }),
  route(
    post('/auth/marwen-login', {
      ...open,
      summary: 'Sign in with a Marwen account',
      takes: { accessToken },
      answer: 'SignedIn',
    }),
    signing(loginWithMarwen, [401, 'MARWEN_LOGIN_FAILED']),
  ),
  route(
    post('/auth/marwen-link', {
      ...open,
      summary: 'Let a Marwen account sign in to the account of who asks',
      takes: { accessToken },
      answer: 'SignedIn',
    }),
    signing(linkMarwenAccount, [400, 'MARWEN_LINK_FAILED']),
  ),
  route(
    post('/auth/marwen-unlink', { ...open, summary: 'Undo that link', answer: 'SignedIn' }),
    signing(unlinkMarwenAccount, [400, 'MARWEN_UNLINK_FAILED']),
  ),
  route(
    patch('/auth/account', {
      ...open,
      summary: 'Change the account of who asks',
      description: 'A new password ends its other sessions.',
      takes: { user, name, password: secret() },
      answer: 'SignedIn',
    }),
    signing(updateAccount, [400, 'ACCOUNT_UPDATE_FAILED']),
  ),

  route(
    post('/auth/setup', {
      ...open,
      summary: 'Create the first owner',
      takes: { user: needed(user), name, password: needed(secret()) },
      answer: 'SignedIn',
    }),
    signing(setUp, [400, 'SETUP_FAILED']),
  ),
  route(
    post('/auth/setup-marwen', {
      ...open,
      summary: 'Create the first owner for the holder of a Marwen account',
      takes: {
        accessToken,
        name,
        password: needed(secret({ minLength: 8, description: 'For the day without network' })),
      },
      answer: 'SignedIn',
    }),
    signing(setUpWithMarwen, [409, 'SETUP_FAILED'], [400, 'SETUP_INVALID']),
  ),
  route(
    post('/auth/disable', {
      ...open,
      summary: 'Open the installation to everybody',
      description: 'Anybody may do so while there is no administrator.',
      answer: 'SignedIn',
    }),
    signing(disableAuthentication, [400, 'AUTH_DISABLE_FAILED']),
  ),
  route(
    get('/auth/recovery', {
      ...open,
      summary: "Tell whether the server's configuration allows a new password for the recovery account",
    }),
    recoveryStatus,
  ),
  route(
    post('/auth/recovery', {
      ...open,
      summary: 'Give the recovery account a new password and sign in to it',
      takes: {
        password: needed(newPassword),
        recoveryReset: needed(text({ description: "The value that stands in the server's configuration" })),
      },
      answer: 'SignedIn',
    }),
    signing(resetRecoveryPassword, [403, 'RECOVERY_RESET_DISABLED'], [400, 'RECOVERY_PASSWORD_INVALID']),
  ),

  route(get('/auth/settings', { ...open, summary: 'Read how people sign in' }), readSignInSettings),
  route(
    post('/auth/settings', {
      ...open,
      summary: 'Change how people sign in',
      description: 'Whoever turns sign-in on as an administrator is signed in by this, and does not lock himself out.',
      takes: {
        enabled: flag(),
        marwenLogin: flag({ description: 'Whether Marwen accounts may sign in' }),
        user: text({ description: 'The login of an administrator' }),
        password: secret(),
      },
    }),
    failing([400, 'AUTH_SETTINGS_FAILED'], [400, 'AUTH_SETTINGS_FAILED'], saveSignInSettings),
  ),

  route(
    get('/auth/acl-options', { ...open, summary: 'List what access rules can be written for' }),
    () => aclCatalogue,
  ),
  route(
    get('/auth/users', { ...open, summary: 'List the accounts with their access rules' }),
    administering(async ({ tenantDb }) => ({ items: await listAccounts(tenantDb) })),
  ),
  route(
    post('/auth/users', { ...open, summary: 'Create an account', takes: account }),
    administering((request) => saveUser(request, textOf(request.body.user))),
  ),
  route(
    put('/auth/users/:login', {
      ...open,
      summary: 'Change an account',
      takes: account,
      aliases: ['PATCH /auth/users/:login'],
    }),
    administering(saveUser),
  ),
  route(
    del('/auth/users/:login', { ...open, summary: 'Delete an account with its rights and paired devices' }),
    administering(deleteUser),
  ),
]

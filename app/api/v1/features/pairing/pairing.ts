/*
 * Turns a pairing code or a Marwen access token into a device token, and tells who a paired device
 * belongs to. `pair` and `pairWithMarwen` each find the account in their own way and both end in
 * `issueToken`, which refuses a disabled account and answers the token along with the description
 * of the account. `requireApp` and `requireAdmin` guard the other routes by throwing. Errors carry
 * a code for the app and a French sentence for the person.
 */
import type { AclUsersRow } from '../../../../core/db/schema'
import { AREAS } from '../../../../core/engine/access/areas'
import { legacyNames, shippedMatrix } from '../../../../core/engine/access/roles'
import { codedError, isCoded } from '../../../../core/errors'
import { type Caller, levelOf, userAcl } from '../../access/caller'
import { textOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { createAccountsStore } from '../auth/accounts.store'
import { resolveMarwenUser } from '../auth/marwen-identity'
import { bearerUser, currentAccount } from '../auth/session'
import { createRolesStore } from '../roles/roles.store'
import { createAppTokensStore } from './app-tokens.store'

/** The parts of the application in the order in which the app expects them. */
const MODULES = [...AREAS, 'marwen.users']

const DEFAULT_LABEL = 'Pellick'

/** Lets a paired device pass, and answers its account. */
export async function requireApp(request: ApiRequest): Promise<AclUsersRow> {
  const account = await bearerUser(request)
  if (!account) throw codedError('APP_TOKEN_REQUIRED', "Appaire d'abord ce téléphone avec Marwen.", { status: 401 })
  return account
}

/** Lets an administrator pass, even while sign-in is off: a paired device outlasts an open day. */
export async function requireAdmin(request: ApiRequest): Promise<string> {
  const account = await currentAccount(request)
  // The username is answered because callers record it as the one who acted: `createPairingCode`
  // hands it on as `by`.
  if (account?.AclUsAuthAdmin) return account.AclUsUser
  throw codedError('FORBIDDEN', 'Réservé à un administrateur des utilisateurs de Marwen.', { status: 403 })
}

/** The level on each part of the application, for the competition of that code or for any. */
export const moduleLevels = (acl: Caller, code?: string) =>
  Object.fromEntries(MODULES.map((module) => [module.replace('marwen.', ''), levelOf(acl, module, code)]))

/** What a device may do with its account. */
export async function describeAccount(request: ApiRequest, account: AclUsersRow) {
  const { AclUsUser, AclUsName, AclUsAuthAdmin } = account
  const store = createRolesStore(request.tenantDb)
  const assignments = await store.assignmentsFor(AclUsUser)
  // tournamentId 0 stands for all competitions, and `roles` below tells of this assignment only.
  // Someone who holds scoring just for competition 1 gets an empty `roles` and one entry in
  // `assignments`.
  const everywhere = assignments.find(({ tournamentId }) => tournamentId === 0)
  // In `roles`, null means that the account is not managed by roles, and an empty list that it is
  // managed but holds none everywhere. An administrator is shown as owner of everything, whatever
  // the store has assigned.
  return {
    user: { user: AclUsUser, name: AclUsName, authAdmin: Boolean(AclUsAuthAdmin) },
    modules: moduleLevels(await userAcl(request, account)),
    roles: (await store.isManaged(AclUsUser)) ? legacyNames(shippedMatrix, everywhere?.roles ?? []) : null,
    assignments: AclUsAuthAdmin ? [{ tournamentId: 0, roles: ['owner'], chief: false }] : assignments,
  }
}

export const accountDisabled = () =>
  codedError('ACCOUNT_DISABLED', 'Ce compte est désactivé sur Marwen.', { status: 401 })

/** Pairs the device that asks with an account. */
export async function issueToken(request: ApiRequest, login: string) {
  // Looked up again because a code may be older than the account's present state; a missing
  // account is answered like a disabled one.
  const account = await createAccountsStore(request.tenantDb).find(login)
  if (!account?.AclUsEnabled) throw accountDisabled()
  const label = textOf(request.body.deviceLabel).trim() || DEFAULT_LABEL
  const { id: tokenId, token } = await createAppTokensStore(request.tenantDb).issue(account.AclUsUser, label)
  return { token, tokenId, ...(await describeAccount(request, account)) }
}

export async function pair(request: ApiRequest) {
  // The code is consumed before the account is checked, so it cannot be tried again after a
  // refusal there.
  const login = await createAppTokensStore(request.tenantDb).consumePairingCode(textOf(request.body.code))
  if (login !== undefined) return issueToken(request, login)
  throw codedError('PAIRING_CODE_INVALID', 'Code inconnu, déjà utilisé ou expiré. Demande un nouveau code.', {
    status: 400,
  })
}

/** What Marwen's account server says; `message` tells when it cannot be asked or refuses the access token. */
export async function askMarwen<Answer>(message: string, answer: Promise<Answer>): Promise<Answer> {
  try {
    // Without `await` the promise would fail outside this `try`, and a refusal would reach the
    // caller untranslated.
    return await answer
  } catch (error) {
    if (isCoded(error, 'REFUSED')) throw codedError('MARWEN_UNREACHABLE', message, { status: 502 })
    throw error
  }
}

export const noLinkedAccount = () =>
  codedError(
    'NO_LINKED_ACCOUNT',
    "Aucun utilisateur de ce Marwen ne correspond à ton compte (nom d'utilisateur = numéro de licence).",
    { status: 401 },
  )

export async function pairWithMarwen(request: ApiRequest) {
  const accessToken = textOf(request.body.accessToken).trim()
  // Stands before the call to the account server, so a request that still brings a password gets
  // its explanation even while that server is down.
  if (!accessToken) {
    throw codedError(
      'PASSWORD_PAIRING_REMOVED',
      "L'appairage par mot de passe n'existe plus : connecte Pellick à ton compte Marwen, ou scanne le QR code affiché dans Marwen (Équipe & appareils).",
      { status: 400 },
    )
  }
  const account = await askMarwen(
    "Compte Marwen injoignable depuis ce serveur : utilise un code d'appairage.",
    resolveMarwenUser(request, accessToken),
  )
  if (!account) throw noLinkedAccount()
  // True once a device of the account was unpaired. Otherwise a lost phone could pair itself again
  // with the account it is still signed in to.
  if (await createAppTokensStore(request.tenantDb).needsCode(account.AclUsUser)) {
    throw codedError(
      'PAIRING_CODE_REQUIRED',
      'Un appareil de ce compte a été dissocié : scanne un nouveau QR code, affiché dans Marwen (Mon profil ou Équipe & appareils).',
      { status: 401 },
    )
  }
  return issueToken(request, account.AclUsUser)
}

export async function createPairingCode(request: ApiRequest, { user = '' }: { user?: string }) {
  const by = await requireAdmin(request)
  // Finds 'scorer' for a typed 'Scorer'; from here on the stored spelling is used.
  const account = await createAccountsStore(request.tenantDb).findTyped(user)
  if (!account) {
    throw codedError('USER_NOT_FOUND', 'Aucun utilisateur Marwen avec ce nom (numéro de licence).', { status: 404 })
  }
  return createAppTokensStore(request.tenantDb).createPairingCode(account.AclUsUser, by)
}

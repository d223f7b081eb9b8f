/*
 * Trades a password or a Marwen access token for an app token, under which a computer then works
 * as the account. Either way of signing in yields the same kind of account row; only then is the
 * account checked for being enabled, and only after that is a token stored. The answer also tells
 * whether the account may create competitions, by the same rule that pushed competitions are
 * judged by.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { codedError } from '../../../../core/errors'
import { type Caller, userAcl } from '../../access/caller'
import type { ApiRequest } from '../../lib/request'
import { resolveMarwenUser } from '../auth/marwen-identity'
import { checkPassword } from '../auth/sign-in'
import { createAppTokensStore } from '../pairing/app-tokens.store'
import { askMarwen } from '../pairing/pairing'
import { createRolesStore } from '../roles/roles.store'

const LABEL_LENGTH = 80
const DEFAULT_LABEL = 'Marwen desktop'
/** Whoever guesses learns nothing from how soon he is refused. */
const REFUSAL_MILLISECONDS = 800

const refused = (code: string, message: string) => codedError(code, message, { status: 401 })

/** Whether somebody may bring new competitions: the owner, and who organises all of them. */
export async function canCreate({ tenantDb }: ApiRequest, caller: Caller): Promise<boolean> {
  if (caller.isOwner) return true
  const assignments = await createRolesStore(tenantDb).assignmentsFor(caller.user)
  // Tournament 0 stands for all competitions: an organizer of competition 3 alone does not pass.
  return assignments.some(
    ({ tournamentId, roles }) => tournamentId === 0 && roles.some((role) => role === 'owner' || role === 'organizer'),
  )
}

interface Credentials {
  user?: string
  password?: string
  accessToken?: string
}

async function holderOfMarwenAccount(request: ApiRequest, accessToken: string) {
  const account = await askMarwen(
    'Compte Marwen injoignable depuis ce serveur : utilisez votre identifiant et votre mot de passe.',
    resolveMarwenUser(request, accessToken),
  )
  if (account) return account
  throw refused(
    'NO_LINKED_ACCOUNT',
    'Aucun compte de ce Marwen ne correspond à votre compte Marwen (identifiant = numéro de licence).',
  )
}

async function holderOfPassword(request: ApiRequest, { user = '', password = '' }: Credentials) {
  // A missing or empty user or password skips the check and ends in the same delay and refusal as
  // a wrong one.
  const account = user && password ? await checkPassword(request, user, password) : undefined
  if (account) return account
  await pause(REFUSAL_MILLISECONDS)
  throw refused('LOGIN_FAILED', 'Identifiant ou mot de passe incorrect.')
}

/** Gives a computer a token, by which it works as the account. */
export async function linkComputer(request: ApiRequest, sent: Credentials & { deviceLabel?: string }) {
  const account = sent.accessToken
    ? await holderOfMarwenAccount(request, sent.accessToken)
    : await holderOfPassword(request, sent)
  // This stands before the token is issued, so a disabled account leaves none behind.
  if (!account.AclUsEnabled) throw refused('ACCOUNT_DISABLED', 'Ce compte est désactivé sur ce Marwen.')
  // A label of 90 letters keeps its first 80; a missing or empty one becomes the default.
  const label = sent.deviceLabel?.slice(0, LABEL_LENGTH) || DEFAULT_LABEL
  // The token belongs to the name as stored, not as typed: whoever signs in as ADA gets one for
  // ada.
  const { id: tokenId, token } = await createAppTokensStore(request.tenantDb).issue(account.AclUsUser, label)
  const { AclUsUser, AclUsName, AclUsAuthAdmin } = account
  return {
    token,
    tokenId,
    user: { user: AclUsUser, name: AclUsName, authAdmin: Boolean(AclUsAuthAdmin) },
    canCreate: await canCreate(request, await userAcl(request, account)),
  }
}

import type { AclUsersRow } from '../../../core/db/schema'
import {
  ACL_NO_ACCESS,
  ACL_READ_ONLY,
  ACL_READ_WRITE,
  type AccessLevel,
  type ScopedRule,
} from '../../../core/engine/access/access-rules'
import type { ANY_AREA, Area } from '../../../core/engine/access/areas'
import { moduleLevel } from '../../../core/engine/access/roles'
import { LOCAL_LOGIN } from '../../../core/engine/access/sign-in-state'
import { tournamentCode } from '../../../core/engine/tournaments/tournament-code'
import { codedError } from '../../../core/errors'
import { createAccountsStore } from '../features/auth/accounts.store'
import { currentSettings } from '../features/auth/ianseo-login'
import { currentAccount } from '../features/auth/session'
import { type ApiRequest, oncePerRequest } from '../lib/request'

/** Who asks, with the access rules of that person. */
export interface Caller {
  /** The login. */
  user: string
  /** Owns the installation: no rule limits such a person. */
  isOwner: boolean
  rules: readonly ScopedRule[]
}

const LOCAL_OWNER: Caller = { user: LOCAL_LOGIN, isOwner: true, rules: [] }

/** Whether it is everybody, since sign-in is off. */
export const isLocal = (caller: Caller) => caller === LOCAL_OWNER

/** An account with its access rules. */
export async function userAcl({ tenantDb }: ApiRequest, { AclUsUser, AclUsAuthAdmin }: AclUsersRow): Promise<Caller> {
  const rules = await createAccountsStore(tenantDb).loadUserRules(AclUsUser)
  return { user: AclUsUser, isOwner: Boolean(AclUsAuthAdmin), rules }
}

/** Who asks; nobody when sign-in is on and nobody is signed in. A device that is no longer paired is refused. */
export const callerOf = oncePerRequest(async (request): Promise<Caller | undefined> => {
  const account = await currentAccount(request)
  if (!(await currentSettings(request)).enabled) return LOCAL_OWNER
  return account && userAcl(request, account)
})

/** The level on a part of the application: for the competition of that code, for all (empty) or for any. */
export function levelOf(caller: Caller | undefined, module: string, code?: string): AccessLevel {
  if (!caller) return ACL_NO_ACCESS
  return caller.isOwner ? ACL_READ_WRITE : moduleLevel(caller.rules, module, code)
}

export const authRequired = () => codedError('AUTH_REQUIRED', 'Connexion à Marwen requise.', { status: 401 })

export async function requireCaller(request: ApiRequest): Promise<Caller> {
  const caller = await callerOf(request)
  if (!caller) throw authRequired()
  return caller
}

export const ownerRequired = () =>
  codedError('OWNER_REQUIRED', "Réservé au propriétaire de l'installation.", { status: 403 })

export async function requireOwner(request: ApiRequest): Promise<Caller> {
  const caller = await requireCaller(request)
  if (!caller.isOwner) throw ownerRequired()
  return caller
}

/** Those of the competitions that who asks may open, or whose part of the application he may read. */
export async function openOnes<Row extends { ToCode: string }>(
  request: ApiRequest,
  rows: readonly Row[],
  area: Area | typeof ANY_AREA = 'marwen.tournaments',
) {
  const caller = await callerOf(request)
  return rows.filter(({ ToCode }) => levelOf(caller, area, ToCode) >= ACL_READ_ONLY)
}

/** A level that a request takes on a part of the application. */
export interface Need {
  module: string
  level: AccessLevel
  /** 0 takes a rule for all competitions; without an id, one for any of them is enough. */
  tournamentId?: number
}

async function codeFor({ db }: ApiRequest, tournamentId?: number) {
  if (!tournamentId) return tournamentId === 0 ? '' : undefined
  // Rules for all competitions hold even for one that does not exist.
  return (await tournamentCode(db, tournamentId)) ?? ''
}

export async function isAllowed(request: ApiRequest, { module, level, tournamentId }: Need): Promise<boolean> {
  return levelOf(await callerOf(request), module, await codeFor(request, tournamentId)) >= level
}

export const forbidden = ({ module, level: needed }: Need) =>
  codedError('APP_FORBIDDEN', 'Ton rôle ne permet pas cette action dans Marwen.', { status: 403, module, needed })

export async function requireModule(request: ApiRequest, need: Need) {
  await requireCaller(request)
  if (!(await isAllowed(request, need))) throw forbidden(need)
}

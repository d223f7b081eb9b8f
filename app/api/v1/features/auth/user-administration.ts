import { compareCodes, groupBy } from '../../../../core/collections'
import type { Database } from '../../../../core/db/database'
import { folded } from '../../../../core/db/folded'
import {
  clampLevel,
  type FeatureRule,
  readFeatureRules,
  type ScopedRule,
  type StoredRule,
  writeFeatureRules,
} from '../../../../core/engine/access/access-rules'
import type { Account } from '../../../../core/engine/access/sign-in-state'
import { requireSeen } from '../../../../core/engine/operations/seen'
import { codedError } from '../../../../core/errors'
import { type Fields, recordOf } from '../../../../core/records'
import { recordsOf, textOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { requireTables } from '../health/database-answer'
import { createAppTokensStore } from '../pairing/app-tokens.store'
import { createNaming } from '../roles/named-roles'
import { createRolesStore } from '../roles/roles.store'
import { changeAccounts, deleteAccount } from './account-changes'
import {
  type AccountChanges,
  accountOf,
  createAccountsStore,
  LOGIN_LENGTH,
  loginTaken,
  sanitizeUsername,
} from './accounts.store'
import { currentSettings } from './ianseo-login'
import { hashPassword } from './passwords'
import { currentAccount, refreshSession } from './session'
import { createSignInSettingsStore } from './sign-in-settings.store'

const forbidden = (message: string) => codedError('FORBIDDEN', message, { status: 403 })

/** Lets an enabled administrator pass, whether or not sign-in is on: what is changed here outlasts an open day. */
export async function requireUserAdmin(request: ApiRequest) {
  const account = await currentAccount(request)
  if (!account) throw forbidden('Authentication required.')
  if (!account.AclUsAuthAdmin) throw forbidden('User administration rights required.')
}

export const isUserAdmin = (request: ApiRequest) =>
  requireUserAdmin(request).then(
    () => true,
    () => false,
  )

/** Lets an administrator pass, and everybody while there is none. */
export async function requireAdminIfAny(request: ApiRequest) {
  const { admins } = await createAccountsStore(request.tenantDb).count()
  if (admins) return requireUserAdmin(request)
  // With its tables, a database loses its administrators. Where it says that all may do everything, they restore it.
  if ((await createSignInSettingsStore(request.tenantDb).read()).enabled) await requireTables(request)
}

/** What only an administrator may do, even while sign-in is off: it concerns the accounts as well. */
export const byAdministrator =
  <Args extends readonly unknown[], Answer>(handle: (request: ApiRequest, ...args: Args) => Answer) =>
  async (request: ApiRequest, ...args: Args): Promise<Awaited<Answer>> => {
    await requireAdminIfAny(request)
    return await handle(request, ...args)
  }

/**
 * Lets an administrator alone pass while sign-in is off, where there is one: everybody is the owner then, and rights
 * outlast that day.
 */
export async function requireAdminWhileOpen(request: ApiRequest) {
  if (!(await currentSettings(request)).enabled) await requireAdminIfAny(request)
}

/** Lets an administrator pass, and everybody while sign-in is off. */
export async function requireSettingsAdmin(request: ApiRequest) {
  if ((await createSignInSettingsStore(request.tenantDb).read()).enabled) await requireUserAdmin(request)
}

/** A rule as the users screen or an older client names its parts. */
const featureRuleOf = (given: Fields): FeatureRule => ({
  feature: Number(given.feature ?? given.featureId) || 0,
  subFeature: textOf(given.subFeature ?? given.subfeature).trim(),
  level: clampLevel(given.level),
})

function ruleOf(given: Fields): ScopedRule {
  const items = recordsOf(given.featureRules ?? given.rules).map(featureRuleOf)
  return {
    pattern: textOf(given.pattern),
    featureRules: items.length ? items : readFeatureRules(textOf(given.features)),
  }
}

/** All accounts with their rules, and with the roles that these follow from. */
export async function listAccounts(db: Database) {
  const held = groupBy(await createRolesStore(db).allAssignments(), ({ user }) => folded(user))
  const named = await createNaming(db)
  return (await createAccountsStore(db).listUsers()).map((account) => {
    const assignments = held.get(folded(account.user)) ?? []
    const roles = named(assignments.filter(({ roles }) => roles.length))
    return { ...account, managed: assignments.length > 0, roles }
  })
}

const stateOf = ({ AclUsName, AclUsEnabled, AclUsAuthAdmin }: AccountChanges) => ({
  name: AclUsName,
  enabled: Boolean(AclUsEnabled),
  authAdmin: Boolean(AclUsAuthAdmin),
})

/** Rules in one form, to tell whether they are the same. */
const comparable = (rules: readonly ScopedRule[]) =>
  rules
    .map(({ pattern, featureRules }) => ({ pattern: pattern.trim() || '*', features: writeFeatureRules(featureRules) }))
    .sort((one, other) => compareCodes(one.pattern, other.pattern))

function seenBefore(sent: unknown) {
  const { rules, ...was } = recordOf(sent)
  return { ...was, ...(rules !== undefined && { rules: comparable(recordsOf(rules).map(ruleOf)) }) }
}

/** Creates or changes the account of a login as the request's body describes it. */
export async function saveUser(request: ApiRequest, typed: string): Promise<Account & { rules: StoredRule[] }> {
  const { body, tenantDb } = request
  const login = (await createAccountsStore(tenantDb).findTyped(typed))?.AclUsUser ?? sanitizeUsername(typed)
  if (!login) throw new Error('User is required.')
  if (login.length > LOGIN_LENGTH) throw new Error('User must be 16 characters or less.')
  const password = textOf(body.password)
  const rules = recordsOf(body.rules).map(ruleOf)
  const changes = {
    AclUsName: textOf(body.name ?? login).trim(),
    AclUsEnabled: Number(body.enabled === true),
    AclUsAuthAdmin: Number(body.authAdmin === true),
    ...(password && { AclUsPwd: await hashPassword(password) }),
  }
  const own = await currentAccount(request)
  const { account, storedRules } = await changeAccounts(tenantDb, async (db) => {
    const accounts = createAccountsStore(db)
    const stored = await accounts.find(login)
    if (body.isNew === true && stored) throw loginTaken()
    // Whoever has had an account open for long gives nobody back what a colleague has just taken away.
    const now = stored && { ...accountOf(stored), rules: comparable(await accounts.loadUserRules(login)) }
    requireSeen(now ?? {}, { ...stateOf(changes), rules: comparable(rules), was: seenBefore(body.was) })
    const account = (await accounts.update(login, changes, rules)) ?? (await createUser(db, login, changes, rules))
    if (changes.AclUsEnabled) await createAppTokensStore(db).readmit(login)
    const roles = createRolesStore(db)
    if (await roles.isManaged(login)) await roles.syncAcl(login)
    return { account, storedRules: await accounts.loadUserRules(login) }
  })
  if (login === own?.AclUsUser) await refreshSession(request, account)
  return { ...accountOf(account), rules: storedRules }
}

async function createUser(db: Database, login: string, changes: AccountChanges, rules: readonly ScopedRule[]) {
  if (!changes.AclUsPwd) throw new Error('Password is required for new users.')
  await deleteAccount(db, login)
  return createAccountsStore(db).create(login, changes, rules)
}

export async function deleteUser({ tenantDb }: ApiRequest, typed: string) {
  const account = await createAccountsStore(tenantDb).findTyped(typed)
  if (!account) return { ok: true }
  await changeAccounts(tenantDb, async (db) => {
    await deleteAccount(db, account.AclUsUser)
    await createAppTokensStore(db).endInvitationsFor(account.AclUsUser)
  })
  return { ok: true }
}

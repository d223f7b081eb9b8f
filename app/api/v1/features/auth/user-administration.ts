import {
  type FeatureRule,
  readFeatureRules,
  type ScopedRule,
  type StoredRule,
} from '../../../../core/engine/access-rules'
import type { Account } from '../../../../core/engine/sign-in-state'
import { codedError } from '../../../../core/errors'
import type { ApiRequest } from '../../lib/request'
import { createRolesStore } from '../roles/roles.store'
import { changeAccounts, deleteAccount } from './account-changes'
import { accountOf, createAccountsStore, LOGIN_LENGTH, sanitizeUsername } from './accounts.store'
import { hashPassword } from './passwords'
import { currentAccount, refreshSession } from './session'
import { createSignInSettings } from './sign-in-settings'

const forbidden = (message: string) => codedError('FORBIDDEN', message, { status: 403 })

/** Lets an enabled administrator pass, whether or not sign-in is on: what is changed here outlasts an open day. */
export async function requireUserAdmin(request: ApiRequest) {
  const account = await currentAccount(request)
  if (!account) throw forbidden('Authentication required.')
  if (!account.AclUsAuthAdmin) throw forbidden('User administration rights required.')
}

/** Lets an administrator pass, and everybody while sign-in is off. */
export async function requireSettingsAdmin(request: ApiRequest) {
  if ((await createSignInSettings(request.tenantDb).read()).enabled) await requireUserAdmin(request)
}

type Given = Readonly<Record<string, unknown>>

const listOf = (value: unknown) => (Array.isArray(value) ? (value as Given[]) : [])

/** A rule as the users screen or an older client names its parts. */
const featureRuleOf = (given: Given) =>
  ({
    feature: Number(given.feature ?? given.featureId) || 0,
    subFeature: String(given.subFeature ?? given.subfeature ?? '').trim(),
    level: Number(given.level) || 0,
  }) as FeatureRule

function ruleOf(given: Given): ScopedRule {
  const items = listOf(given.featureRules ?? given.rules).map(featureRuleOf)
  return {
    pattern: String(given.pattern ?? ''),
    featureRules: items.length ? items : readFeatureRules(String(given.features ?? '')),
  }
}

/** Creates or changes an account as the request's body describes it. */
export async function saveUser(request: ApiRequest, given: unknown): Promise<Account & { rules: StoredRule[] }> {
  const { name, password, enabled, authAdmin, rules } = request.body
  const login = sanitizeUsername(given)
  if (!login) throw new Error('User is required.')
  if (login.length > LOGIN_LENGTH) throw new Error('User must be 16 characters or less.')
  const changes = {
    AclUsName: String(name ?? login).trim(),
    AclUsEnabled: Number(Boolean(enabled)),
    AclUsAuthAdmin: Number(Boolean(authAdmin)),
    ...(password ? { AclUsPwd: await hashPassword(String(password)) } : {}),
  }
  const own = await currentAccount(request)
  const saved = await changeAccounts(request.tenantDb, async (db) => {
    const accounts = createAccountsStore(db)
    const scoped = listOf(rules).map(ruleOf)
    if (await accounts.userExists(login)) await accounts.update(login, changes, scoped)
    else {
      if (!password) throw new Error('Password is required for new users.')
      await deleteAccount(db, login)
      await accounts.create(login, changes, scoped)
    }
    const account = (await accounts.find(login))!
    const roles = createRolesStore(db)
    if (await roles.isManaged(account.AclUsUser)) await roles.syncAcl(account.AclUsUser)
    return { account, rules: await accounts.loadUserRules(login) }
  })
  if (saved.account.AclUsUser === own?.AclUsUser) await refreshSession(request, saved.account)
  return { ...accountOf(saved.account), rules: saved.rules }
}

export async function deleteUser(request: ApiRequest, given: string) {
  const account = await createAccountsStore(request.tenantDb).find(sanitizeUsername(given))
  if (account) await changeAccounts(request.tenantDb, (db) => deleteAccount(db, account.AclUsUser))
  return { ok: true }
}

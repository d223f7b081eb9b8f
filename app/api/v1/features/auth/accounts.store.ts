import type { Database, Statement } from '../../../../core/db/database'
import type { AclUserFeaturesRow, AclUsersRow } from '../../../../core/db/schema'
import { insertRow, insertRows, updateRows } from '../../../../core/db/statements'
import {
  type FeatureRule,
  readFeatureRules,
  type ScopedRule,
  type StoredRule,
  writeFeatureRules,
} from '../../../../core/engine/access-rules'
import type { Account } from '../../../../core/engine/sign-in-state'
import { unknownPassword } from './passwords'

export const LOGIN_LENGTH = 16

/** A login as it is stored: letters, digits, point, underscore and hyphen. */
export const sanitizeUsername = (text: unknown) => String(text ?? '').replace(/[^\w.-]/g, '')

export const accountOf = (row: AclUsersRow): Account => ({
  user: row.AclUsUser,
  name: row.AclUsName,
  enabled: Boolean(row.AclUsEnabled),
  authAdmin: Boolean(row.AclUsAuthAdmin),
})

const ruleOf = (row: AclUserFeaturesRow): StoredRule => ({
  pattern: row.AclUFPattern,
  features: row.AclUFFeature,
  featureRules: readFeatureRules(row.AclUFFeature),
})

/** The accounts of a tenant and their access rules, in the tables that Ianseo's own pages use. */
export function createAccountsStore(db: Database) {
  /** Logins differ by more than their case, on either database. */
  async function find(login: string): Promise<AclUsersRow | undefined> {
    const [row] = await db.query<AclUsersRow>('SELECT * FROM AclUsers WHERE LOWER(AclUsUser) = ?', [
      sanitizeUsername(login).toLowerCase(),
    ])
    return row
  }

  async function loadUserRules(login: string): Promise<StoredRule[]> {
    const rows = await db.query<AclUserFeaturesRow>(
      'SELECT * FROM AclUserFeatures WHERE LOWER(AclUFUser) = ? ORDER BY AclUFPattern',
      [sanitizeUsername(login).toLowerCase()],
    )
    return rows.map(ruleOf)
  }

  const replaceRules = (login: string, rules: readonly ScopedRule[]): Statement[] => [
    { sql: 'DELETE FROM AclUserFeatures WHERE LOWER(AclUFUser) = ?', params: [login.toLowerCase()] },
    ...insertRows(
      'AclUserFeatures',
      rules.map(({ pattern, featureRules }) => ({
        AclUFUser: login,
        AclUFPattern: pattern.trim() || '*',
        AclUFFeature: writeFeatureRules(featureRules),
      })),
    ),
  ]

  return {
    find,
    loadUserRules,

    userExists: async (login: string) => Boolean(await find(login)),
    isAuthAdmin: async (login: string) => Boolean((await find(login))?.AclUsAuthAdmin),
    hasRules: async (login: string) => (await loadUserRules(login)).length > 0,

    async userAcl(login: string) {
      const user = await find(login)
      return user && { admin: Boolean(user.AclUsAuthAdmin), rules: await loadUserRules(login), user }
    },

    async listUsers(): Promise<(Account & { rules: StoredRule[] })[]> {
      const accounts = await db.query<AclUsersRow>('SELECT * FROM AclUsers ORDER BY AclUsUser')
      const rules = await db.query<AclUserFeaturesRow>('SELECT * FROM AclUserFeatures ORDER BY AclUFPattern')
      const isOf = (login: string) => (rule: AclUserFeaturesRow) => rule.AclUFUser.toLowerCase() === login.toLowerCase()
      return accounts.map((row) => ({ ...accountOf(row), rules: rules.filter(isOf(row.AclUsUser)).map(ruleOf) }))
    },

    async hasAdministrator(): Promise<boolean> {
      return (await db.query('SELECT 1 FROM AclUsers WHERE AclUsAuthAdmin = 1 LIMIT 1')).length > 0
    },

    async enabledAdminCount(): Promise<number> {
      const [row] = await db.query<{ admins: number }>(
        'SELECT COUNT(*) AS admins FROM AclUsers WHERE AclUsEnabled = 1 AND AclUsAuthAdmin = 1',
      )
      return row!.admins
    },

    replaceRulesForRoles: (login: string, rules: readonly ScopedRule[]) =>
      db.transaction(replaceRules(sanitizeUsername(login), rules)),

    /** Creates or renames a team account, whose rules for all competitions are the given ones. */
    async upsertManagedUser(login: string, name: string, enabled: boolean, featureRules: readonly FeatureRule[]) {
      const stored = await find(login)
      const user = stored?.AclUsUser ?? sanitizeUsername(login)
      const changes = { AclUsName: name, AclUsEnabled: Number(enabled) }
      await db.transaction([
        stored
          ? updateRows('AclUsers', changes, { AclUsUser: user })
          : insertRow('AclUsers', {
              AclUsUser: user,
              ...changes,
              AclUsAuthAdmin: 0,
              AclUsPwd: await unknownPassword(),
            }),
        ...replaceRules(user, featureRules.length ? [{ pattern: '*', featureRules }] : []),
      ])
    },

    async setUserEnabled(login: string, enabled: boolean) {
      const user = await find(login)
      if (user)
        await db.transaction([updateRows('AclUsers', { AclUsEnabled: Number(enabled) }, { AclUsUser: user.AclUsUser })])
    },
  }
}
export type AccountsStore = ReturnType<typeof createAccountsStore>

import { groupBy } from '../../../../core/collections'
import type { Database, Statement } from '../../../../core/db/database'
import { folded } from '../../../../core/db/folded'
import type { AclUserFeaturesRow, AclUsersRow } from '../../../../core/db/schema'
import { deleteRows, insertRow, insertRows, updateRows } from '../../../../core/db/statements'
import {
  type FeatureRule,
  grantsAny,
  readFeatureRules,
  type ScopedRule,
  type StoredRule,
  writeFeatureRules,
} from '../../../../core/engine/access/access-rules'
import type { Account } from '../../../../core/engine/access/sign-in-state'
import { CODES_LOCK } from '../../../../core/engine/tournaments/tournament-code'
import { codedError } from '../../../../core/errors'
import { unknownPassword } from './passwords'

/**
 * Held by whatever reads the accounts to decide how it changes them. Rights are stored by the codes of competitions,
 * so that accounts and codes take turns, too.
 */
export const ACCOUNTS_LOCK = CODES_LOCK

export const LOGIN_LENGTH = 16
export const NAME_LENGTH = 100

/** A login as somebody typed it, without the blanks and signs that no login holds. */
export const sanitizeUsername = (text: string) => text.replace(/[^\w.-]/g, '')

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

export const loginTaken = () => codedError('LOGIN_TAKEN', 'This login is already used.', { status: 409 })

export type AccountChanges = Partial<Omit<AclUsersRow, 'AclUsUser'>>

/** MariaDB would cut a longer name by itself, SQLite would not. */
const fitting = ({ AclUsName, ...changes }: AccountChanges) => ({
  ...changes,
  ...(AclUsName !== undefined && { AclUsName: AclUsName.slice(0, NAME_LENGTH) }),
})

/** One row a pattern: MariaDB has no room for two that differ by case alone. */
function ruleRows(login: string, rules: readonly ScopedRule[]) {
  const merged = new Map<string, { pattern: string; featureRules: FeatureRule[] }>()
  for (const rule of rules) {
    const pattern = rule.pattern.trim() || '*'
    const row = merged.get(pattern.toLowerCase()) ?? { pattern, featureRules: [] }
    row.featureRules.push(...rule.featureRules)
    merged.set(pattern.toLowerCase(), row)
  }
  return [...merged.values()].map(({ pattern, featureRules }) => ({
    AclUFUser: login,
    AclUFPattern: pattern,
    AclUFFeature: writeFeatureRules(featureRules),
  }))
}

const replaceRules = (login: string, rules: readonly ScopedRule[]): Statement[] => [
  deleteRows('AclUserFeatures', { AclUFUser: login }),
  ...insertRows('AclUserFeatures', ruleRows(login, rules)),
]

/** The accounts of an installation and their access rules, in the tables that Ianseo's own pages use. */
export function createAccountsStore(db: Database) {
  /** Finds a login in any case, on both databases; MariaDB alone would take é for e besides. */
  async function find(login: string): Promise<AclUsersRow | undefined> {
    const wanted = login.toLowerCase()
    const rows = await db.query<AclUsersRow>('SELECT * FROM AclUsers WHERE LOWER(AclUsUser) = ?', [wanted])
    return rows.find((row) => row.AclUsUser.toLowerCase() === wanted)
  }

  /** Ianseo's own pages also make logins that hold other signs. */
  const findTyped = async (login: string) => (await find(login.trim())) ?? find(sanitizeUsername(login))

  const storedLogin = async (login: string) => (await find(login))?.AclUsUser ?? login

  async function loadUserRules(login: string): Promise<StoredRule[]> {
    const rows = await db.query<AclUserFeaturesRow>(
      'SELECT * FROM AclUserFeatures WHERE AclUFUser = ? ORDER BY AclUFPattern',
      [await storedLogin(login)],
    )
    return rows.map(ruleOf)
  }

  /** Without a password given, nobody knows the account's. */
  async function create(login: string, changes: AccountChanges, rules: readonly ScopedRule[]): Promise<AclUsersRow> {
    // Ianseo's own pages may have made René, whose place MariaDB would give to RENE.
    const [holder] = await db.query('SELECT 1 FROM AclUsers WHERE AclUsUser = ?', [login])
    if (holder) throw loginTaken()
    const account = {
      AclUsUser: login,
      AclUsName: login,
      AclUsEnabled: 1,
      AclUsAuthAdmin: 0,
      ...fitting(changes),
      AclUsPwd: changes.AclUsPwd ?? (await unknownPassword()),
    }
    await db.transaction([insertRow('AclUsers', account), ...replaceRules(login, rules)])
    return account
  }

  /** Rules that are given replace all that the account has. */
  async function update(login: string, changes: AccountChanges, rules?: readonly ScopedRule[]) {
    const stored = await find(login)
    if (!stored) return
    const { AclUsUser } = stored
    await db.transaction([
      updateRows('AclUsers', fitting(changes), { AclUsUser }),
      ...(rules ? replaceRules(AclUsUser, rules) : []),
    ])
    return { ...stored, ...fitting(changes) }
  }

  /** The administrators include the disabled ones. */
  async function count() {
    const [counted] = await db.query<{ accounts: number; admins: number; enabledAdmins: number }>(
      `SELECT COUNT(*) AS accounts, COALESCE(SUM(AclUsAuthAdmin), 0) AS admins,
         COALESCE(SUM(AclUsAuthAdmin * AclUsEnabled), 0) AS enabledAdmins FROM AclUsers`,
    )
    return counted!
  }

  return {
    find,
    findTyped,
    loadUserRules,
    create,
    update,
    count,

    /** The first of the enabled ones, if there is any. */
    async firstAdministrator(): Promise<AclUsersRow | undefined> {
      const [first] = await db.query<AclUsersRow>(
        'SELECT * FROM AclUsers WHERE AclUsAuthAdmin = 1 ORDER BY AclUsEnabled DESC, AclUsUser LIMIT 1',
      )
      return first
    },
    enabledAdminCount: async () => (await count()).enabledAdmins,

    userExists: async (login: string) => Boolean(await find(login)),
    isAuthAdmin: async (login: string) => Boolean((await find(login))?.AclUsAuthAdmin),
    /** Whether any rule grants something. */
    hasRules: async (login: string) => grantsAny(await loadUserRules(login)),

    async listUsers(): Promise<(Account & { rules: StoredRule[] })[]> {
      const accounts = await db.query<AclUsersRow>('SELECT * FROM AclUsers ORDER BY AclUsUser')
      const rules = await db.query<AclUserFeaturesRow>('SELECT * FROM AclUserFeatures ORDER BY AclUFPattern')
      const rulesOf = groupBy(rules, ({ AclUFUser }) => folded(AclUFUser))
      return accounts.map((row) => ({
        ...accountOf(row),
        rules: (rulesOf.get(folded(row.AclUsUser)) ?? []).map(ruleOf),
      }))
    },

    async replaceRulesForRoles(login: string, rules: readonly ScopedRule[]) {
      await db.transaction(replaceRules(await storedLogin(login), rules))
    },

    setUserEnabled: (login: string, enabled: boolean) => update(login, { AclUsEnabled: Number(enabled) }),

    /** Stores the password in a safer form, unless it has changed since it was read. */
    async renewHash({ AclUsUser, AclUsPwd }: AclUsersRow, hash: string) {
      await db.transaction([updateRows('AclUsers', { AclUsPwd: hash }, { AclUsUser, AclUsPwd })])
      return find(AclUsUser)
    },

    async remove(login: string) {
      const account = await find(login)
      const removal = account ? [deleteRows('AclUsers', { AclUsUser: account.AclUsUser })] : []
      await db.transaction([...removal, ...replaceRules(login, [])])
    },

    async rename(login: string, newLogin: string) {
      await db.transaction([
        updateRows('AclUsers', { AclUsUser: newLogin }, { AclUsUser: login }),
        updateRows('AclUserFeatures', { AclUFUser: newLogin }, { AclUFUser: login }),
      ])
    },
  }
}

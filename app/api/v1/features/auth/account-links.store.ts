import type { Database } from '../../../../core/db/database'
import { deleteRows, insertRow, updateRows } from '../../../../core/db/statements'

/** Ianseo's own pages link accounts to other providers in the same table. */
const PROVIDER = { Provider: 'marwen' }

interface LinkRow {
  AclUsUser: string
  ExternalId: string
}

/** Which Marwen account signs in to which local account: at most one each way. */
export function createAccountLinksStore(db: Database) {
  const linksWith = (column: keyof LinkRow, value: string) =>
    db.query<LinkRow>(`SELECT AclUsUser, ExternalId FROM AclUserExternalAuth WHERE Provider = ? AND ${column} = ?`, [
      PROVIDER.Provider,
      value,
    ])

  return {
    async loginOf(sub: string): Promise<string | undefined> {
      // MariaDB finds identities that differ by their case alone, too.
      const links = await linksWith('ExternalId', sub)
      return links.find((link) => link.ExternalId === sub)?.AclUsUser
    },

    isLinked: async (login: string) => (await linksWith('AclUsUser', login)).length > 0,
    identityOf: async (login: string) => (await linksWith('AclUsUser', login))[0]?.ExternalId,

    /** Takes the place of the account's former link. */
    replace: (login: string, sub: string) =>
      db.transaction([
        deleteRows('AclUserExternalAuth', { ...PROVIDER, AclUsUser: login }),
        insertRow('AclUserExternalAuth', { ...PROVIDER, AclUsUser: login, ExternalId: sub }),
      ]),

    unlink: (login: string) => db.transaction([deleteRows('AclUserExternalAuth', { ...PROVIDER, AclUsUser: login })]),

    // These two concern every provider.
    forget: (login: string) => db.transaction([deleteRows('AclUserExternalAuth', { AclUsUser: login })]),
    rename: (login: string, newLogin: string) =>
      db.transaction([updateRows('AclUserExternalAuth', { AclUsUser: newLogin }, { AclUsUser: login })]),
  }
}

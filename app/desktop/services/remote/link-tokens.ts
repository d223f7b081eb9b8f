import type { Database } from '../../../core/db/database'
import type { MwSyncRemoteRow, MwSyncUserRow } from '../../../core/db/schema'
import type { Vault } from '../../../core/engine/settings/link-codes'
import { codedError } from '../../../core/errors'
import { revoked } from './web-calls'

type Sealed = Pick<MwSyncRemoteRow | MwSyncUserRow, 'Token'>

export const notLinked = () => codedError('NOT_LINKED', 'Ce poste n’est lié à aucun Marwen web.')

/** The link to the web edition, and the tokens by which this computer and its users work there. */
export function createLinkTokens(db: Database, vault: Vault) {
  const open = async ({ Token }: Sealed) => (Token?.length ? vault.open(Buffer.from(Token).toString('utf8')) : '')

  async function link(): Promise<MwSyncRemoteRow | undefined> {
    return (await db.query<MwSyncRemoteRow>('SELECT * FROM MwSyncRemote WHERE Id = 1'))[0]
  }

  return {
    link,

    async requireLink(): Promise<MwSyncRemoteRow> {
      const found = await link()
      if (!found) throw notLinked()
      return found
    },

    seal: async (token: string) => Buffer.from(await vault.seal(token)),
    open,

    /**
     * The token of somebody who has signed in here; without a login, that of the link. Nobody else signs for a person
     * whose token is gone: it might be the owner.
     */
    async tokenOf(login: string): Promise<string> {
      const rows = login
        ? await db.query<MwSyncUserRow>(
            'SELECT * FROM MwSyncUser WHERE UserName = ? AND Token IS NOT NULL ORDER BY LastLoginAt DESC LIMIT 1',
            [login],
          )
        : await db.query<MwSyncRemoteRow>('SELECT * FROM MwSyncRemote WHERE Id = 1')
      const token = rows[0] && (await open(rows[0]))
      if (!token) throw revoked()
      return token
    },
  }
}
export type LinkTokens = ReturnType<typeof createLinkTokens>

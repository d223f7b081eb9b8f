/*
 * Stores whether Ianseo's login is on and which client it signs people in by. The secret is sealed
 * on its way in and opened on its way out, so callers handle it in plain text. `login.ts` changes
 * these values first, then reads them back and writes them into Ianseo's configuration.
 */
import type { Database } from '../../../../core/db/database'
import type { OAuthClient } from '../../../../core/engine/access/ianseo-login.operations'
import type { Vault } from '../../../../core/engine/settings/link-codes'
import { parameterTexts } from '../../../../core/engine/settings/parameters'
import type { ManagedLogin } from './configuration'

const CLIENT = ['clientId', 'clientSecret', 'authBaseUrl', 'cloudBaseUrl', 'redirectUri'] as const
const SECRET = 'clientSecret'

const ENABLED = 'enabled'

/** What Ianseo's login is to be, which its configuration only repeats. */
export function createLoginStore(db: Database, vault: Vault) {
  const texts = parameterTexts(db, 'MarwenIanseoAuth', 0)
  return {
    async read(): Promise<ManagedLogin> {
      const stored = await texts.read()
      const read = async (name: (typeof CLIENT)[number]) => {
        const text = stored[`oauth.${name}`] ?? ''
        return [name, name === SECRET ? await vault.open(text) : text]
      }
      const oauth: OAuthClient = Object.fromEntries(await Promise.all(CLIENT.map(read)))
      // An empty client id means no client, which is what `keepClient()` leaves behind.
      return { enabled: stored[ENABLED] === '1', oauth: oauth.clientId ? oauth : null }
    },

    turn: (enabled: boolean) => db.transaction([texts.set(ENABLED, enabled ? '1' : '0')]),

    /** Keeps a client, or none any more. */
    async keepClient(client?: OAuthClient) {
      const secret = client && (await vault.seal(client.clientSecret))
      const values: Partial<OAuthClient> = { ...client, clientSecret: secret }
      // Writes every name, so that a field left out is emptied and does not linger from the former
      // client.
      await db.transaction(CLIENT.map((name) => texts.set(`oauth.${name}`, values[name] ?? '')))
    },
  }
}
export type LoginStore = ReturnType<typeof createLoginStore>

import { X509Certificate } from 'node:crypto'
import { once } from 'node:events'
import type { TLSSocket } from 'node:tls'
import { createConnection } from 'mysql2'
import type { Database } from '../../../../core/db/database'
import type { TenantConnection } from '../../config/config'
import { mariaDbOptions } from '../../config/databases'

/** How MySQL lets people in who have not been told otherwise. */
const BY_PASSWORD = 'caching_sha2_password'

/**
 * Whether a password will go to a server elsewhere that has not proved which one it is. The driver refuses that, but only
 * where the server has not let the same user in since it was started.
 */
export async function needsCertificate(db: Database, connection: TenantConnection, code?: string) {
  if (connection.ca || mariaDbOptions(connection).allowPublicKeyRetrieval) return false
  if (code) return code === 'PUBLIC_KEY_RETRIEVAL_NOT_ALLOWED'
  const [account = {}] = await db.query<Record<string, string>>('SHOW CREATE USER CURRENT_USER()').catch(() => [])
  return Object.values(account).some((made) => made.includes(BY_PASSWORD))
}

/**
 * Asks a MySQL server for the authority behind its certificate, which it has made itself. Who answers at the first time
 * is trusted from then on, and nobody else. No password goes along.
 */
export async function certificateOf(connection: TenantConnection): Promise<string | undefined> {
  const { host, port } = mariaDbOptions(connection)
  const client = createConnection({ host, port, user: '', ssl: { rejectUnauthorized: false } })
  // An error that nobody hears would end the server.
  client.on('error', () => {})
  // It lets nobody in without a name.
  await once(client, 'connect').catch(() => {})
  const { stream } = client as unknown as { stream: TLSSocket }
  const authority = stream.getPeerCertificate?.(true)?.issuerCertificate
  client.destroy()
  return authority && new X509Certificate(authority.raw).toString()
}

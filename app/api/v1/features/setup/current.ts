/*
 * Tells the settings page which database is in use and, by connecting to it, whether it can be
 * reached; the password is left out.
 */
import { existsSync } from 'node:fs'
import { mariaDbOptions } from '../../config/databases'
import type { ApiRequest } from '../../lib/request'
import { isTrial, visit } from './database-choice'
import { inspectDatabase } from './ianseo-schema'

/** The connection that the server works with, as the settings show it. */
export async function readCurrent({ config, tenant }: ApiRequest) {
  const connection = config.dbTenants[tenant]
  if (!connection || !existsSync(config.file)) return { configured: false }
  if (isTrial(connection)) return { configured: true, trial: true }
  const { host = '', port, database, user } = mariaDbOptions(connection)
  // A server that cannot be reached does not throw here: visit answers with an `error` key, which
  // inspectDatabase's state never has.
  const state = await visit(connection, inspectDatabase)
  const connected = !('error' in state)
  return { configured: true, host, port, dbName: database, user, connected, state: connected ? state : null }
}

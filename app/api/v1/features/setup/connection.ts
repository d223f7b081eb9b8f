import { badRequest } from '../../../../core/errors'
import { DEFAULT_DATABASE_PORT } from '../../../../core/server-setup'
import type { ApiConfig, TenantConnection } from '../../config/config'
import { mariaDbOptions } from '../../config/databases'
import { textOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import type { IanseoInstallation } from './ianseo-installation'

function readPort(value: unknown) {
  const port = Number(textOf(value))
  return Number.isInteger(port) && port >= 1 && port <= 65535 ? port : DEFAULT_DATABASE_PORT
}

const dsnOf = (host: string, port: number, dbName: string) =>
  `mysql:host=${host};port=${port};dbname=${dbName};charset=utf8mb4`

/** Whose password it takes. */
function accountOf(connection: TenantConnection) {
  const { host, port, socketPath, user } = mariaDbOptions(connection)
  return JSON.stringify([host, port, socketPath, user])
}

type Secret = Pick<TenantConnection, 'pass' | 'ca'>

/** A stored password goes nowhere but where it belongs, and where a certificate was kept, only behind that. */
export const secretFor = (stored: TenantConnection | undefined, wanted: TenantConnection): Secret =>
  stored && accountOf(stored) === accountOf(wanted) ? { pass: stored.pass, ca: stored.ca } : { pass: '' }

/** What the server knows for a connection. */
function knownSecret(
  wanted: TenantConnection,
  { dbTenants, isFirstRun }: Pick<ApiConfig, 'dbTenants' | 'isFirstRun'>,
  ianseo?: IanseoInstallation,
): Secret {
  if (!isFirstRun) return secretFor(dbTenants.default, wanted)
  const isIanseos = ianseo && dsnOf(ianseo.host, DEFAULT_DATABASE_PORT, ianseo.dbName) === wanted.dsn
  return { pass: isIanseos && ianseo.user === wanted.user ? ianseo.pass : '' }
}

/** The connection that a body describes. Without a password it takes the one that the server knows for it. */
export function readConnection(
  body: ApiRequest['body'],
  config: Pick<ApiConfig, 'dbTenants' | 'isFirstRun'>,
  ianseo?: IanseoInstallation,
): TenantConnection {
  const [host, dbName, user] = ['host', 'dbName', 'user'].map((name) => textOf(body[name]).trim())
  if (!host || !dbName || !user) throw badRequest('host, dbName and user are required')
  const connection = { dsn: dsnOf(host, readPort(body.port), dbName), user, pass: textOf(body.pass) }
  return connection.pass ? connection : { ...connection, ...knownSecret(connection, config, ianseo) }
}

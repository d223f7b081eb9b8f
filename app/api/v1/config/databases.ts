import { join, resolve } from 'node:path'
import type { Database } from '../../../core/db/database'
import type { OpenDatabase } from '../../../core/db/drivers/connection'
import { OWN_TABLES, openMariaDb } from '../../../core/db/drivers/mariadb'
import { codedError } from '../../../core/errors'
import type { ApiConfig, TenantConnection } from './config'
import { openOfflineStore, openTrialFile, requireContent } from './sqlite-files'

/** `host=db;port=3306` as a record. */
const pairsOf = (text: string): Record<string, string> =>
  Object.fromEntries(
    [...text.matchAll(/([^;=]+)=([^;]*)/g)].map(([, key = '', value = '']) => [key.trim(), value.trim()]),
  )

/** The first of them is meant where a connection names no host. */
const THIS_MACHINE = ['', 'localhost', '127.0.0.1', '::1']

/** What the driver takes to reach a MariaDB or MySQL. */
export function mariaDbOptions({ dsn, user, pass, ca }: TenantConnection) {
  const target = pairsOf(dsn.slice(dsn.indexOf(':') + 1))
  const { host = '', port = '3306', dbname = '', charset = 'utf8mb4', unix_socket: socketPath } = target
  return {
    host,
    port: Number(port),
    socketPath,
    database: dbname,
    charset,
    user,
    password: pass,
    // Somebody on the way could send a key of his own, and read the password.
    allowPublicKeyRetrieval: THIS_MACHINE.includes(host),
    ssl: ca ? { ca } : undefined,
  }
}

/** Which database a connection leads to, whoever asks there. */
export function databaseOf(connection: TenantConnection) {
  if (!connection.dsn.startsWith('mysql:')) return connection.dsn
  const { host, port, socketPath, database } = mariaDbOptions(connection)
  return JSON.stringify([host, port, socketPath, database])
}

/** The file of a connection that needs no database server. */
function fileOf({ dsn }: TenantConnection, appFolder: string) {
  const file = /^sqlite:(.*)/s.exec(dsn)?.[1]
  return file === undefined ? undefined : resolve(appFolder, file)
}

/** Not a connection's name. */
const OFFLINE = 'offline'

const beingReplaced = () =>
  codedError('BUSY', 'The database is being replaced. Try again in a moment.', { status: 503 })

const beingUpdated = () => codedError('BUSY', 'Marwen is being updated. Try again in a moment.', { status: 503 })

const DEFAULT_TENANT = 'default'

/** The tenant that an id means: `default` unless it is configured. */
export const tenantNamed = ({ dbTenants }: ApiConfig, id: string) =>
  Object.hasOwn(dbTenants, id) ? id : DEFAULT_TENANT

/** Below the folder of all data, that of one installation. */
export const folderOf = (folder: string, tenant: string) =>
  tenant === DEFAULT_TENANT ? folder : join(folder, 'tenants', encodeURIComponent(tenant))

/** The server's databases. Each opens when a request first asks for it and then serves all requests. */
export function createDatabases(appFolder: string, folder = appFolder) {
  const opened = new Map<string, OpenDatabase>()
  /** Their names, by the connections of the configuration in force. */
  const names = new WeakMap<TenantConnection, string>()
  /** Those that are being replaced. */
  const closed = new Set<string>()
  /** Another process is to work on them as well. */
  let isShared = false

  function once(name: string, open: () => OpenDatabase): Database {
    const database = opened.get(name) ?? open()
    opened.set(name, database)
    return database
  }

  return {
    /** Holds their copies. */
    folder,

    tenant(config: ApiConfig, id: string) {
      const connection = config.dbTenants[tenantNamed(config, id)]
      if (!connection) throw codedError('NO_DATABASE', 'No database is configured', { status: 503 })
      if (closed.size && closed.has(databaseOf(connection))) throw beingReplaced()
      const name = names.get(connection) ?? JSON.stringify(connection)
      names.set(connection, name)
      return once(name, () => {
        const file = fileOf(connection, appFolder)
        if (file === undefined) return openMariaDb(mariaDbOptions(connection), OWN_TABLES)
        requireContent(file, join(folderOf(folder, tenantNamed(config, id)), 'backups'))
        return openTrialFile(file)
      })
    },

    /** Makes the file of a connection, whatever was there before. */
    async makeFile(connection: TenantConnection) {
      await openTrialFile(fileOf(connection, appFolder)!).close()
    },

    /** Works on a database while nobody else is let in. What others have under way there ends. */
    async alone<T>(connection: TenantConnection, work: () => Promise<T>): Promise<T> {
      const database = databaseOf(connection)
      if (isShared) throw beingUpdated()
      if (closed.has(database)) throw beingReplaced()
      closed.add(database)
      try {
        for (const [name, open] of opened) {
          if (name === OFFLINE || databaseOf(JSON.parse(name)) !== database) continue
          opened.delete(name)
          await open.close()
        }
        return await work()
      } finally {
        closed.delete(database)
      }
    },

    /** Has another process start on the databases, and replaces none from then on, unless that fails. */
    async share<T>(start: () => Promise<T>): Promise<T> {
      if (closed.size) throw beingReplaced()
      isShared = true
      try {
        return await start()
      } catch (error) {
        isShared = false
        throw error
      }
    },

    offline: () =>
      once(OFFLINE, () =>
        openOfflineStore(process.env.MARWEN_SQLITE_PATH || resolve(appFolder, 'api/data/marwen.sqlite')),
      ),

    close: () => Promise.all([...opened.values()].map((database) => database.close())),
  }
}
export type Databases = Omit<ReturnType<typeof createDatabases>, 'close'>

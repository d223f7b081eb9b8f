/*
 * Reads, changes, tries, measures, downloads and replaces the databases of the installations in
 * the server's config. `keyOf` and `storedFor` find the stored connection, `wantedConnection` lays
 * a request's fields over it, and `describe` makes the answer, with a flag in place of the
 * password. Short questions to a database go through `visit`, which opens a connection for one
 * task and closes it however the task ends. Downloads and restores put such a question first, so
 * that a connection that fails is refused before the real work begins.
 */
import type { Connection } from 'mysql2'
import type { Database } from '../../../../core/db/database'
import { codedError, isCoded, messageOf } from '../../../../core/errors'
import { changeConfig, type TenantConnection } from '../../config/config'
import { databaseOf } from '../../config/databases'
import { textOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { outdateTold } from '../companion/told-cards'
import { secretFor } from '../setup/connection'
import { isTrial } from '../setup/database-choice'
import { moveTo } from '../setup/move'
import { bringWayIn, readWayIn } from '../setup/way-in'
import { ask, connect, tablesOf } from './dump-writer'
import { isEmptyDump, replaceContent } from './replacement'
import { download } from './whole-database'

const refused = (code: string, message: string, status = 400) => codedError(code, message, { status })

const NOTHING: TenantConnection = { dsn: '', user: '', pass: '' }

/**
 * A key that is not listed gets the connection of `default`, and without that the empty one.
 * `Object.hasOwn` keeps names that objects inherit, such as `constructor`, from passing for
 * installations.
 */
const storedFor = ({ config: { dbTenants } }: ApiRequest, key: string) =>
  (Object.hasOwn(dbTenants, key) ? dbTenants[key] : dbTenants.default) ?? NOTHING

const keyOf = (fields: ApiRequest['body']) => textOf(fields.tenantKey || fields.tenant).trim() || 'default'

/** The driver of a connection, and its pairs of names and values in their order. */
function splitDsn(dsn: string) {
  // `mysql:host=a;port=1` gives the driver `mysql` and the pairs host=a and port=1. Without a
  // colon nothing matches, so the whole text is read as pairs and the driver becomes `mysql`.
  const [, driver = '', rest = dsn] = /^([^:]*):(.*)$/s.exec(dsn) ?? []
  const pairs = rest.split(';').flatMap((piece) => {
    // Splits at the first equals sign, so a value may hold others. A piece without one, or without
    // a name before it, is dropped.
    const [, key = '', value = ''] = /^([^=]*)=(.*)$/s.exec(piece) ?? []
    return key ? [[key.trim().toLowerCase(), value.trim()] as const] : []
  })
  return { driver: driver.trim() || 'mysql', pairs }
}

function describe(tenantKey: string, { dsn, user, pass }: TenantConnection) {
  const { driver, pairs } = splitDsn(dsn)
  // Where a name occurs twice, the later value counts.
  const { host = '', port = '', dbname = '', charset = 'utf8mb4' } = Object.fromEntries(pairs)
  return { tenantKey, driver, host, port, database: dbname, charset, dsn, user, hasPassword: Boolean(pass) }
}

/** The connection that a request names, with what it puts in its place. */
function wantedConnection(request: ApiRequest) {
  const { dsn, user, password, hasPassword } = request.body
  const tenantKey = keyOf(request.body)
  const stored = storedFor(request, tenantKey)
  const wanted = {
    dsn: textOf(dsn).trim() || stored.dsn,
    user: textOf(user).trim() || stored.user,
    pass: textOf(password),
  }
  // An empty password without `hasPassword` is meant as it is: the connection is then tried with
  // none. Otherwise `secretFor` gets both connections, because the stored password must not go
  // along to another server.
  const keeps = password === undefined || (!wanted.pass && Boolean(hasPassword))
  return { tenantKey, connection: keeps ? { ...wanted, ...secretFor(stored, wanted) } : wanted }
}

/**
 * Only a failure to connect becomes REMOTE_DB_CONNECT_FAILED; what `work` throws goes on
 * unchanged.
 */
async function visit<Answer>(connection: TenantConnection, work: (client: Connection) => Promise<Answer>) {
  const client = await connect(connection).catch((error) => {
    throw refused('REMOTE_DB_CONNECT_FAILED', `Remote DB connection failed: ${messageOf(error)}`, 500)
  })
  try {
    return await work(client)
  } finally {
    client.destroy()
  }
}

async function versionOf(client: Connection) {
  const [row] = await ask<{ version: string }>(client, 'SELECT VERSION() AS version')
  return row!.version
}

export async function readRemoteConfig(request: ApiRequest) {
  const tenantKey = keyOf(request.query)
  return describe(tenantKey, storedFor(request, tenantKey))
}

/** People are at work there: the server moves as from its settings, so that its owner stays in and no stranger is. */
async function moveOwn(request: ApiRequest, connection: TenantConnection) {
  const answer = await moveTo(request, { connection })
  if (answer.ok) return
  const reason = 'error' in answer ? answer.error : ''
  throw refused('NOT_MOVED', `The server stays where it is: ${reason}. Move it by /setup/update-connection.`, 409)
}

export async function saveRemoteConfig(request: ApiRequest) {
  const { body, config } = request
  const [host = '', port = '', database = '', user = ''] = [body.host, body.port, body.database, body.user].map(
    // A semicolon would begin another part of the connection.
    (value) => textOf(value).replaceAll(';', '').trim(),
  )
  // Checked after the cleaning, so a host of blanks or semicolons counts as missing.
  if (!host) throw refused('HOST_REQUIRED', 'Host is required')
  if (!database) throw refused('DATABASE_REQUIRED', 'Database is required')
  if (!user) throw refused('USER_REQUIRED', 'User is required')

  const tenantKey = keyOf(body)
  const stored = storedFor(request, tenantKey)
  // Nothing of a file's name belongs to a server.
  const { driver, pairs } = splitDsn(isTrial(stored) ? '' : stored.dsn)
  // The request decides on host, port and database, and other stored parts stay. From
  // `mysql:host=a;port=3306;dbname=x;charset=latin1`, saving host b and database y makes
  // `mysql:host=b;port=3306;dbname=y;charset=latin1`.
  const place = { host, port: port || '3306', dbname: database }
  const kept = Object.fromEntries(pairs.filter(([key, value]) => !(key in place) && value))
  const values = Object.entries({ ...place, ...kept, charset: kept.charset || 'utf8mb4' })
  const dsn = `${driver}:${values.map(([key, value]) => `${key}=${value}`).join(';')}`
  const wanted = { dsn, user, pass: textOf(body.password) }
  // An empty password here asks for the stored one without any flag, unlike in `wantedConnection`.
  const connection = wanted.pass ? wanted : { ...wanted, ...secretFor(stored, wanted) }
  // The installation that the request itself runs in has to be moved, and a failed move throws
  // before anything is reported as saved. For others the config alone changes, and their
  // connection is not tried.
  if (tenantKey === request.tenant) await moveOwn(request, connection)
  else changeConfig(config.file, ({ dbTenants }) => ({ dbTenants: { ...dbTenants, [tenantKey]: connection } }))

  const saved = describe(tenantKey, connection)
  const { hasPassword } = saved
  return { ...saved, result: { tenantKey, dsn, user, hasPassword, configPath: config.file } }
}

export async function testRemote(request: ApiRequest) {
  const { tenantKey, connection } = wantedConnection(request)
  const { database: databaseName } = describe(tenantKey, connection)
  return visit(connection, async (client) => ({
    ok: true,
    tenantKey,
    databaseName,
    serverVersion: await versionOf(client),
  }))
}

export async function describeRemote(request: ApiRequest) {
  const { tenantKey, connection } = wantedConnection(request)
  const { dsn: host, user, database: databaseName } = describe(tenantKey, connection)
  // Without an address or a user there is nothing to connect to, so the answer says this instead
  // of failing.
  if (!host || !user) {
    return { available: null, sizeBytes: null, state: 'Not configured', tenantKey, databaseName: '', host: '' }
  }
  return visit(connection, async (client) => {
    const size =
      'SELECT SUM(data_length + index_length) AS bytes FROM information_schema.tables WHERE table_schema = DATABASE()'
    // The sum is NULL for a database without tables and stays null in the answer. Otherwise it
    // arrives as text, since `connect` asks for big numbers as strings.
    const [sum] = await ask<{ bytes: string | null }>(client, size)
    return {
      available: true,
      state: 'OK',
      tenantKey,
      databaseName,
      host,
      tableCount: (await tablesOf(client)).length,
      sizeBytes: sum?.bytes ? Number(sum.bytes) : null,
      serverVersion: await versionOf(client),
    }
  })
}

export async function backUpRemote(request: ApiRequest) {
  const { tenantKey, connection } = wantedConnection(request)
  // A download that has begun cannot be refused any more.
  await visit(connection, versionOf)
  // In UTC: 2026-05-16T18:00:00 becomes 20260516_180000.
  const time = new Date().toISOString().slice(0, 19).replace(/[-:]/g, '').replace('T', '_')
  return download(request, connection, `marwen-${tenantKey.replace(/[^\w-]+/g, '_')}-${time}.sql`)
}

export async function restoreRemote(request: ApiRequest) {
  const file = request.files.find(({ field }) => field === 'file')
  if (!file) throw refused('MISSING_FILE', 'Missing dump file')
  if (await isEmptyDump(file.path)) throw refused('EMPTY_DUMP', 'Empty dump file')
  const { tenantKey, connection } = wantedConnection(request)
  // The main database stands in for one that is not known, and a mistyped name must not replace it.
  if (!textOf(request.body.dsn).trim() && !Object.hasOwn(request.config.dbTenants, tenantKey)) {
    throw refused('UNKNOWN_TENANT', `No database is configured for "${tenantKey}"`)
  }
  await visit(connection, versionOf)
  // Compares the databases and not the keys, since another key or a `dsn` in the request may lead
  // to the server's own database. The way in has to be read before the replacement, which drops
  // the tables there.
  const own = request.config.dbTenants[request.tenant]
  const wayIn = own && databaseOf(own) === databaseOf(connection) ? await readWayIn(request) : undefined
  const keep = async (db: Database) => wayIn && bringWayIn(db, wayIn)
  try {
    // `dropsAll` also removes tables that the dump does not name, so afterwards the database holds
    // what the dump makes and what `keep` brings back.
    const { statements } = await replaceContent(request.databases, connection, file.path, { dropsAll: true, keep })
    outdateTold(request)
    return { restoredStatements: statements, tenantKey, databaseName: describe(tenantKey, connection).database }
  } catch (error) {
    // A full disk keeps its own code for the caller; other failures become one code with their
    // message inside.
    if (isCoded(error, 'DISK_FULL')) throw error
    throw refused('REMOTE_DB_RESTORE_FAILED', `Remote DB restore failed: ${messageOf(error)}`, 500)
  }
}

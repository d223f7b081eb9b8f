import { once } from 'node:events'
import { type Connection, createConnection, escape as literalOf, type RowDataPacket } from 'mysql2'
import type { TenantConnection } from '../../config/config'
import { mariaDbOptions } from '../../config/databases'

const TITLE = '-- marwen full database export'
const LAST_LINE = 'SET FOREIGN_KEY_CHECKS=1;'
const RULE = '-- ----------------------------'

/** A server takes no longer statement than its `max_allowed_packet`, 16 MB where nobody changed that. */
const STATEMENT_LENGTH = 1024 * 1024
const STATEMENT_ROWS = 500

/** A dump of ours that was cut off lacks its last line, and so does one of the servers' own tools; others are taken as they are. */
export const isCutOff = (beginning: string, end: string) =>
  (beginning.startsWith(TITLE) && !end.trimEnd().endsWith(LAST_LINE)) ||
  (/^-- (MariaDB|MySQL) dump /m.test(beginning) && !end.includes('-- Dump completed'))

const quoted = (name: string) => `\`${name.replaceAll('`', '``')}\``

/** Numbers are written as texts, so that texts made of digits keep their zeros; bytes in hexadecimal. */
const literal = (value: unknown) =>
  value === null ? 'NULL' : literalOf(Buffer.isBuffer(value) ? value : String(value))

const isoOf = (moment: Date) => `${moment.toISOString().slice(0, 19)}+00:00`

/** Opens a connection that gives every value as the database holds it. */
export async function connect(connection: TenantConnection): Promise<Connection> {
  const client = createConnection({
    ...mariaDbOptions(connection),
    dateStrings: true,
    jsonStrings: true,
    supportBigNumbers: true,
    bigNumberStrings: true,
    timezone: '+00:00',
  })
  // Whoever asks next learns of a lost connection. An error that nobody hears would end the server.
  client.on('error', () => {})
  await once(client, 'connect')
  return client
}

export const ask = async <Row>(client: Connection, sql: string): Promise<Row[]> =>
  (await client.promise().query<RowDataPacket[]>(sql))[0] as Row[]

export async function tablesOf(client: Connection): Promise<string[]> {
  const rows = await ask<object>(client, "SHOW FULL TABLES WHERE Table_type = 'BASE TABLE'")
  return rows.map((row) => String(Object.values(row)[0]))
}

/** One row after the other: a table may be larger than the memory. */
async function* rowsOf(client: Connection, name: string) {
  const stream = client.query({ sql: `SELECT * FROM ${name}`, rowsAsArray: true }).stream()
  // The driver tells the connection alone that it is lost.
  const end = (error: Error) => stream.destroy(error)
  client.on('error', end)
  try {
    yield* stream
  } finally {
    client.off('error', end)
  }
}

async function* writeRows(client: Connection, table: string): AsyncGenerator<string> {
  const name = quoted(table)
  const columns = (await ask<{ Field: string }>(client, `SHOW COLUMNS FROM ${name}`)).map(({ Field }) => quoted(Field))
  const head = `INSERT INTO ${name} (${columns.join(',')}) VALUES\n`
  let rows: string[] = []
  let length = 0
  for await (const row of rowsOf(client, name)) {
    const line = `(${row.map(literal).join(',')})`
    if (rows.length === STATEMENT_ROWS || (rows.length && length + line.length > STATEMENT_LENGTH)) {
      yield `${head}${rows.join(',\n')};\n`
      rows = []
      length = 0
    }
    rows.push(line)
    length += line.length
  }
  if (rows.length) yield `${head}${rows.join(',\n')};\n\n`
}

/** Writes a whole MariaDB database as it was at one moment, in statements that make it anew. */
export async function* writeDump(connection: TenantConnection): AsyncGenerator<string> {
  const client = await connect(connection)
  try {
    await ask(client, "SET SESSION time_zone = '+00:00'")
    await ask(client, 'SET SESSION TRANSACTION ISOLATION LEVEL REPEATABLE READ')
    await ask(client, 'START TRANSACTION WITH CONSISTENT SNAPSHOT')
    yield `${TITLE}\n-- Database: ${mariaDbOptions(connection).database}\n-- Generated: ${isoOf(new Date())}\n`
    // Otherwise a row with the id 0 would get another.
    yield "SET FOREIGN_KEY_CHECKS=0;\nSET SQL_MODE='NO_AUTO_VALUE_ON_ZERO', TIME_ZONE='+00:00';\n\n"
    for (const table of await tablesOf(client)) {
      const [made] = await ask<{ 'Create Table'?: string }>(client, `SHOW CREATE TABLE ${quoted(table)}`)
      if (!made?.['Create Table']) continue
      yield `${RULE}\n-- Table: ${table}\n${RULE}\nDROP TABLE IF EXISTS ${quoted(table)};\n${made['Create Table']};\n\n`
      yield* writeRows(client, table)
    }
    yield `${LAST_LINE}\n`
  } finally {
    client.destroy()
  }
}

export async function dropTables(client: Connection) {
  const tables = await tablesOf(client)
  if (tables.length) await ask(client, `DROP TABLE IF EXISTS ${tables.map(quoted).join(', ')}`)
}

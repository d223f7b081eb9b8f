import { createPool, type Pool, type PoolConnection, type ResultSetHeader } from 'mysql2/promise'
import { codedError, isCoded } from '../../errors'
import type { Database, SqlValue } from '../database'
import { QuTieBreakExtra } from '../schema/own'
import { createTableSql } from '../schema/sql'
import { type Connection, createSession, type OpenDatabase } from './connection'

export interface MariaDbOptions {
  host?: string
  port?: number
  socketPath?: string
  database: string
  charset?: string
  user: string
  password?: string
  /** In milliseconds; 10 seconds where nothing else is said. */
  connectTimeout?: number
}

/** The mode of Ianseo's own connections, in which the server fills the columns that an insert leaves out. */
const SQL_MODE = 'NO_UNSIGNED_SUBTRACTION'

const LOCK_SECONDS = 30

/** A lock's name counts on the whole server and holds 64 characters. */
const LOCK_NAME = "SHA1(CONCAT(DATABASE(), '/', ?))"

/** What scores need beside Ianseo's tables. */
export const OWN_TABLES = [createTableSql('mysql', 'QuTieBreakExtra', QuTieBreakExtra)]

/**
 * A pool of connections: each call takes one, and a transaction keeps it to its end. The statements of
 * `ownTables` run before a connection's first use, since making a table within a transaction would commit it.
 */
export function openMariaDb(options: MariaDbOptions, ownTables: readonly string[] = []): OpenDatabase {
  const pool = createPool({ ...options, dateStrings: true, decimalNumbers: true })
  pool.pool.on('connection', (client) => {
    client.query(`SET SESSION sql_mode = '${SQL_MODE}'`)
    // Without the right to make tables, all that needs none of them still works.
    for (const sql of ownTables) client.query(sql, () => {})
  })

  async function withConnection<T>(work: (connection: Connection) => Promise<T>): Promise<T> {
    const client = await pool.getConnection()
    try {
      return await work(connectionOf(client))
    } finally {
      client.release()
    }
  }
  const begin = (connection: Connection) => createSession(connection, 'START TRANSACTION')

  return {
    ...connectionOf(pool),
    transaction: (statements) =>
      againAfterDeadlock(() => withConnection((connection) => begin(connection).transaction(statements))),
    exclusive: <T>(work: (db: Database) => Promise<T>, lock?: string) =>
      withConnection((connection) => withLock(connection, lock, () => begin(connection).exclusive(work))),
    close: () => pool.end(),
  }
}

const connectionOf = (client: Pool | PoolConnection): Connection => ({
  dialect: 'mysql',
  async query<Row>(sql: string, params?: readonly SqlValue[]) {
    const [rows] = await client.query(sql, bound(params))
    return rows as Row[]
  },
  async execute(sql, params) {
    const [{ affectedRows, insertId }] = await client.query<ResultSetHeader>(sql, bound(params))
    return { changes: affectedRows, lastInsertRowid: insertId }
  },
})

/** The driver would spread a list, which a request's body may hold in place of a value, over several values. */
function bound(params: readonly SqlValue[] = []) {
  if (params.some(Array.isArray)) throw new TypeError('A list is not a database value')
  return [...params]
}

async function withLock<T>(connection: Connection, lock: string | undefined, work: () => Promise<T>): Promise<T> {
  if (!lock) return work()
  const [answer] = await connection.query<{ taken: number | null }>(`SELECT GET_LOCK(${LOCK_NAME}, ?) AS taken`, [
    lock,
    LOCK_SECONDS,
  ])
  if (!answer?.taken) throw codedError('BUSY', `The database is busy with other work (${lock})`, { status: 503 })
  try {
    return await work()
  } finally {
    await connection.query(`DO RELEASE_LOCK(${LOCK_NAME})`, [lock])
  }
}

/** Of two transactions that wait for each other, the server undoes one; a batch can simply run again. */
async function againAfterDeadlock<T>(run: () => Promise<T>): Promise<T> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await run()
    } catch (error) {
      if (!isCoded(error, 'ER_LOCK_DEADLOCK') || attempt === 5) throw error
    }
  }
}

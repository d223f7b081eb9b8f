import { createPool, type Pool, type PoolConnection, type ResultSetHeader } from 'mysql2/promise'
import { codedError } from '../../errors'
import type { Database, SqlValue, Statement } from '../database'
import { type Connection, createSession, type OpenDatabase } from './connection'

export interface MariaDbOptions {
  host?: string
  port?: number
  socketPath?: string
  database: string
  charset?: string
  user: string
  password?: string
}

/** The mode of Ianseo's own connections: the server fills columns that an insert leaves out. */
const SQL_MODE = 'NO_UNSIGNED_SUBTRACTION'

const LOCK_SECONDS = 30

const connectionOn = (client: Pool | PoolConnection): Connection => ({
  dialect: 'mysql',
  async query<Row>(sql: string, params: readonly SqlValue[] = []) {
    const [rows] = await client.query(sql, params as SqlValue[])
    return rows as Row[]
  },
  async execute(sql, params = []) {
    const [{ affectedRows, insertId }] = await client.query<ResultSetHeader>(sql, params as SqlValue[])
    return { changes: affectedRows, lastInsertRowid: insertId }
  },
})

/** Lock names belong to the whole server and hold 64 characters. */
const LOCK_NAME = "SHA1(CONCAT(DATABASE(), '/', ?))"

async function withLock<T>(connection: Connection, lock: string | undefined, work: () => Promise<T>): Promise<T> {
  if (!lock) return work()
  const [answer] = await connection.query<{ taken: number }>(`SELECT GET_LOCK(${LOCK_NAME}, ?) AS taken`, [
    lock,
    LOCK_SECONDS,
  ])
  if (!answer?.taken) throw codedError('BUSY', `The database is busy: ${lock}`, { status: 503 })
  try {
    return await work()
  } finally {
    await connection.query(`DO RELEASE_LOCK(${LOCK_NAME})`, [lock])
  }
}

/** A pool of connections; each call takes one, and a transaction keeps it to its end. */
export function openMariaDb(options: MariaDbOptions): OpenDatabase {
  const pool = createPool({ ...options, dateStrings: true, decimalNumbers: true })
  pool.on('connection', (client) => client.query(`SET SESSION sql_mode = '${SQL_MODE}'`))

  async function withConnection<T>(work: (connection: Connection) => Promise<T>): Promise<T> {
    const client = await pool.getConnection()
    try {
      return await work(connectionOn(client))
    } finally {
      client.release()
    }
  }
  const session = (connection: Connection) => createSession(connection, 'START TRANSACTION').db

  return {
    ...connectionOn(pool),
    transaction: (statements: readonly Statement[]) =>
      withConnection((connection) => session(connection).transaction(statements)),
    exclusive: <T>(work: (db: Database) => Promise<T>, lock?: string) =>
      withConnection((connection) => withLock(connection, lock, () => session(connection).exclusive(work))),
    close: () => pool.end(),
  }
}

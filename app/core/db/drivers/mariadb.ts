import { createHash } from 'node:crypto'
import { setTimeout } from 'node:timers/promises'
import { createPool, type PoolConnection, type ResultSetHeader, type RowDataPacket } from 'mysql2/promise'
import { codedError, isCoded } from '../../errors'
import { inTime } from '../../in-time'
import type { Database, SqlValue } from '../database'
import * as own from '../schema/own'
import { createTableSql } from '../schema/sql'
import { type Connection, createQueue, createSession, type OpenDatabase, type Queue } from './connection'

interface MariaDbOptions {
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

/** What a transaction reads is from one moment, whatever the server is set to. */
const ONE_MOMENT = 'SET SESSION TRANSACTION ISOLATION LEVEL REPEATABLE READ'

/** Undoes what a process began that has fallen silent: everybody else waits for its locks. MySQL does not know it. */
const END_SILENCE = 'SET SESSION idle_transaction_timeout = 20'

/**
 * Newer servers undo a transaction that looks for its rows among some that others have changed since it began: while
 * scores come in, no other competition could be deleted. Named locks keep apart who must not meet. Others do not know it.
 */
const LEAVE_OTHERS_ROWS = 'SET SESSION innodb_snapshot_isolation = OFF'

/** MySQL tells for a day what it has counted up to before: ids of deleted rows would be given again. MariaDB does not know it. */
const COUNT_ANEW = 'SET SESSION information_schema_stats_expiry = 0'

/** How long anybody waits for a named lock, or runs again what others got in the way of. */
const LOCK_SECONDS = 30

/** Whoever waits to change a table holds up all who come after him. */
const WAIT_FOR_TABLES = `SET SESSION lock_wait_timeout = ${LOCK_SECONDS}`

/** A server that answers nothing for so long is lost: it ends every wait for another's rows before. */
const ANSWER_MILLISECONDS = 60_000

export const OWN_TABLE_NAMES = Object.keys(own)
export const OWN_TABLES = Object.entries(own).map(([name, table]) => createTableSql('mysql', name, table))

/**
 * A pool of connections: each call takes one, and a transaction keeps it to its end. The statements of
 * `ownTables` run before a connection's first use, since making a table within a transaction would commit it.
 */
export function openMariaDb(options: MariaDbOptions, ownTables: readonly string[] = []): OpenDatabase {
  const pool = createPool({ ...options, dateStrings: true, decimalNumbers: true })
  pool.pool.on('connection', (client) => {
    client.query(`SET SESSION sql_mode = '${SQL_MODE}'`)
    client.query(ONE_MOMENT)
    client.query(WAIT_FOR_TABLES)
    // Without the right to make tables, all that needs none of them still works.
    for (const sql of [END_SILENCE, LEAVE_OTHERS_ROWS, COUNT_ANEW, ...ownTables]) client.query(sql, () => {})
  })
  const turns = new Map<string, Queue>()

  let isClosed = false

  async function withConnection<T>(work: (connection: Connection) => Promise<T>): Promise<T> {
    const client = await pool.getConnection().catch((error) => {
      throw isClosed ? busy('it is being replaced') : error
    })
    try {
      return await work(connectionOf(client))
    } finally {
      client.release()
    }
  }
  const begin = (connection: Connection) => createSession(connection, 'START TRANSACTION')

  /** Whoever waits for a lock that this process holds keeps no connection from others. */
  function inTurn<T>(lock: string, work: () => Promise<T>): Promise<T> {
    const queue = turns.get(lock) ?? createQueue()
    turns.set(lock, queue)
    const latest = performance.now() + 1000 * LOCK_SECONDS
    return queue.run(() => {
      if (performance.now() > latest) throw busy(lock)
      return work()
    })
  }

  return {
    dialect: 'mysql',
    query: (sql, params) => withConnection((connection) => connection.query(sql, params)),
    execute: (sql, params) =>
      withConnection((connection) => againAfterCollision(() => connection.execute(sql, params))),
    transaction: (statements) =>
      withConnection((connection) => againAfterCollision(() => begin(connection).transaction(statements))),
    exclusive<T>(work: (db: Database) => Promise<T>, ...locks: string[]) {
      const run = () =>
        withConnection((connection) =>
          withLocks(connection, locks, () => againAfterCollision(() => begin(connection).exclusive(work))),
        )
      return locks.reduceRight((next, lock) => () => inTurn(lock, next), run)()
    },
    close() {
      isClosed = true
      return pool.end()
    },
  }
}

function connectionOf(client: PoolConnection): Connection {
  async function ask<Answer extends RowDataPacket[] | ResultSetHeader>(sql: string, params?: readonly SqlValue[]) {
    const asked = client.query<Answer>(sql, bound(params))
    const [answer] = await inTime(asked, ANSWER_MILLISECONDS, 'The database does not answer').catch((error) => {
      if (error.name !== 'TimeoutError') throw error
      client.destroy()
      throw Object.assign(error, { fatal: true })
    })
    return answer
  }
  return {
    dialect: 'mysql',
    query: async <Row>(sql: string, params?: readonly SqlValue[]) => (await ask<RowDataPacket[]>(sql, params)) as Row[],
    async execute(sql, params) {
      const { affectedRows, insertId } = await ask<ResultSetHeader>(sql, params)
      return { changes: affectedRows, lastInsertRowid: insertId }
    },
  }
}

/** The driver would spread a list, which a request's body may hold in place of a value, over several values. */
function bound(params: readonly SqlValue[] = []) {
  if (params.some(Array.isArray)) throw new TypeError('A list is not a database value')
  return [...params]
}

const busy = (reason: string) => codedError('BUSY', `The database is busy with other work (${reason})`, { status: 503 })

/** Counts on the whole server, and holds 64 characters. Versions that name a lock in different ways would write at once. */
async function lockName(connection: Connection, lock: string) {
  const [answer] = await connection.query<{ name: string }>('SELECT DATABASE() AS name')
  return createHash('sha1').update(`${answer!.name}/${lock}`).digest('hex')
}

async function withLocks<T>(
  connection: Connection,
  [lock, ...others]: readonly string[],
  work: () => Promise<T>,
): Promise<T> {
  if (!lock) return work()
  const name = await lockName(connection, lock)
  const take = 'SELECT GET_LOCK(?, ?) AS taken'
  const [answer] = await connection.query<{ taken: number | null }>(take, [name, LOCK_SECONDS])
  if (!answer?.taken) throw busy(lock)
  try {
    return await withLocks(connection, others, work)
  } finally {
    // It fails only on a connection that was lost, which has lost its locks as well.
    await connection.query('DO RELEASE_LOCK(?)', [name]).catch(() => {})
  }
}

/** How the server ends transactions that others got in the way of. What it has undone can simply run again. */
const COLLISIONS = ['ER_LOCK_DEADLOCK', 'ER_CHECKREAD', 'ER_TABLE_DEF_CHANGED']

async function againAfterCollision<T>(run: () => Promise<T>): Promise<T> {
  const latest = performance.now() + 1000 * LOCK_SECONDS
  for (let attempt = 1; ; attempt++) {
    try {
      return await run()
    } catch (error) {
      if (!isCoded(error)) throw error
      const hasCollided = COLLISIONS.includes(error.code)
      if (hasCollided && performance.now() < latest) {
        // Those who collided must not meet again at once.
        await setTimeout(Math.random() * Math.min(20 * attempt, 500))
        continue
      }
      throw hasCollided || error.code === 'ER_LOCK_WAIT_TIMEOUT' ? busy(error.message) : error
    }
  }
}

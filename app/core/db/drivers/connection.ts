import type { Database, SqlValue } from '../database'

/** One connection as a driver offers it. */
export type Connection = Pick<Database, 'dialect' | 'query' | 'execute'>

export interface OpenDatabase extends Database {
  close(): Promise<void>
}

/** Runs one piece of work after the other, until it ends. */
function createQueue() {
  let last: Promise<unknown> = Promise.resolve()
  let ended = false
  return {
    run<T>(work: () => T | Promise<T>): Promise<T> {
      if (ended) return Promise.reject(new Error('This transaction has ended'))
      const turn = last.then(work)
      last = turn.catch(() => {})
      return turn
    },
    end() {
      ended = true
      return last
    },
  }
}

/**
 * A database on one connection, where each call waits for the one before it. Within a transaction,
 * `transaction` and `exclusive` belong to it: their failure undoes what they wrote themselves.
 */
export function createSession(connection: Connection, begin: string) {
  return createLevel(connection, { begin, commit: 'COMMIT', rollback: 'ROLLBACK' }, 1)
}

function createLevel(
  connection: Connection,
  { begin, commit, rollback }: Record<'begin' | 'commit' | 'rollback', string>,
  depth: number,
): { db: Database; end: () => Promise<unknown> } {
  const queue = createQueue()

  async function atomic<T>(work: () => Promise<T>): Promise<T> {
    await connection.execute(begin)
    try {
      const result = await work()
      await connection.execute(commit)
      return result
    } catch (error) {
      // This fails only where the database has undone the transaction already; the first error says why.
      await connection.execute(rollback).catch(() => {})
      throw error
    }
  }

  async function runInside<T>(work: (db: Database) => Promise<T>): Promise<T> {
    const savepoint = `level${depth}`
    const inner = createLevel(
      connection,
      {
        begin: `SAVEPOINT ${savepoint}`,
        commit: `RELEASE SAVEPOINT ${savepoint}`,
        rollback: `ROLLBACK TO SAVEPOINT ${savepoint}`,
      },
      depth + 1,
    )
    try {
      return await work(inner.db)
    } finally {
      await inner.end()
    }
  }

  const db: Database = {
    dialect: connection.dialect,
    query: <Row>(sql: string, params?: readonly SqlValue[]) => queue.run(() => connection.query<Row>(sql, params)),
    execute: (sql, params) => queue.run(() => connection.execute(sql, params)),
    transaction: (statements) =>
      queue.run(async () => {
        await atomic(async () => {
          for (const { sql, params } of statements) await connection.execute(sql, params)
        })
        return { applied: statements.length }
      }),
    exclusive: (work) => queue.run(() => atomic(() => runInside(work))),
  }
  return { db, end: queue.end }
}

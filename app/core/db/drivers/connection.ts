import type { Database, SqlValue } from '../database'

/** One connection as a driver offers it. */
export type Connection = Pick<Database, 'dialect' | 'query' | 'execute'>

export interface OpenDatabase extends Database {
  close(): Promise<void>
}

interface Bounds {
  begin: string
  commit: string
  rollback: string
}

/** A database on one connection, where each call waits for the one before it. */
export const createSession = (connection: Connection, begin: string): Database =>
  createLevel(connection, { begin, commit: 'COMMIT', rollback: 'ROLLBACK' }, 1).db

/**
 * Within a transaction, `transaction` and `exclusive` belong to it: each is a savepoint, and its failure undoes
 * only what it wrote itself.
 */
function createLevel(connection: Connection, bounds: Bounds, depth: number) {
  const queue = createQueue()

  const runExclusive = <T>(work: (db: Database) => Promise<T>) =>
    atomic(connection, bounds, async () => {
      const inner = createLevel(connection, savepoint(depth), depth + 1)
      try {
        return await work(inner.db)
      } finally {
        await inner.end()
      }
    })

  const db: Database = {
    dialect: connection.dialect,
    query: <Row>(sql: string, params?: readonly SqlValue[]) => queue.run(() => connection.query<Row>(sql, params)),
    execute: (sql, params) => queue.run(() => connection.execute(sql, params)),
    transaction: (statements) =>
      queue.run(() =>
        atomic(connection, bounds, async () => {
          for (const { sql, params } of statements) await connection.execute(sql, params)
          return { applied: statements.length }
        }),
      ),
    exclusive: (work) => queue.run(() => runExclusive(work)),
  }
  return { db, end: queue.end }
}

const savepoint = (depth: number): Bounds => ({
  begin: `SAVEPOINT level${depth}`,
  commit: `RELEASE SAVEPOINT level${depth}`,
  rollback: `ROLLBACK TO SAVEPOINT level${depth}`,
})

async function atomic<T>(connection: Connection, { begin, commit, rollback }: Bounds, work: () => Promise<T>) {
  await connection.execute(begin)
  try {
    const result = await work()
    await connection.execute(commit)
    return result
  } catch (error) {
    // This fails only where the database has undone the transaction already, and the first error says why.
    await connection.execute(rollback).catch(() => {})
    throw error
  }
}

/** Runs one piece of work after the other, and none once it has ended. */
function createQueue() {
  let last: Promise<unknown> = Promise.resolve()
  let ended = false
  return {
    async run<T>(work: () => Promise<T>): Promise<T> {
      if (ended) throw new Error('This transaction has ended')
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

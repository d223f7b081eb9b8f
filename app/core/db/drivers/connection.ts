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

/** A database on one connection, where each call waits for the one before it in the queue. */
export const createSession = (connection: Connection, begin: string, queue = createQueue()): Database =>
  createLevel(connection, { begin, commit: 'COMMIT', rollback: 'ROLLBACK' }, queue, 1)

/**
 * Within a transaction, `transaction` and `exclusive` belong to it: each is a savepoint, and its failure undoes
 * only what it wrote itself.
 */
function createLevel(connection: Connection, bounds: Bounds, queue: Queue, depth: number): Database {
  const runExclusive = <T>(work: (db: Database) => Promise<T>) =>
    atomic(connection, bounds, async () => {
      const inner = createQueue()
      try {
        return await work(createLevel(connection, savepoint(depth), inner, depth + 1))
      } finally {
        await inner.end()
      }
    })

  return {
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
export function createQueue() {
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
export type Queue = ReturnType<typeof createQueue>

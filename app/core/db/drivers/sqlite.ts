import type Sqlite from 'better-sqlite3'
import type { Database, SqlValue } from '../database'
import { createSession, type Queue } from './connection'

/** Whole numbers go in as such: the driver would store 7 as 7.0, which reads "7.0" in a text column. */
const bound = (params: readonly SqlValue[] = []) =>
  params.map((value) => (Number.isSafeInteger(value) ? BigInt(value as number) : value))

/** One file has one queue: while an `exclusive` runs, every other caller waits. */
export const createSqliteDatabase = (handle: () => Sqlite.Database, queue?: Queue): Database =>
  createSession(
    {
      dialect: 'sqlite',
      query: async <Row>(sql: string, params?: readonly SqlValue[]) =>
        handle().prepare(sql).all(bound(params)) as Row[],
      async execute(sql, params) {
        const { changes, lastInsertRowid } = handle().prepare(sql).run(bound(params))
        return { changes, lastInsertRowid: Number(lastInsertRowid) }
      },
    },
    'BEGIN IMMEDIATE',
    queue,
  )

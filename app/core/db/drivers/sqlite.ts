import type Sqlite from 'better-sqlite3'
import type { SqlValue } from '../database'
import { type Connection, createSession } from './connection'

export type SqliteHandle = Sqlite.Database

/** The driver would store whole numbers as fractions, and 7 in a text column as "7.0". */
const bound = (params: readonly SqlValue[] = []) =>
  params.map((value) => (Number.isSafeInteger(value) ? BigInt(value as number) : value))

/**
 * A database over the handle that `handle` answers. One file has one queue: while an `exclusive` runs,
 * everybody else waits.
 */
export function createSqliteDatabase(handle: () => SqliteHandle) {
  const connection: Connection = {
    dialect: 'sqlite',
    query: async <Row>(sql: string, params?: readonly SqlValue[]) => handle().prepare(sql).all(bound(params)) as Row[],
    async execute(sql, params) {
      const { changes, lastInsertRowid } = handle().prepare(sql).run(bound(params))
      return { changes, lastInsertRowid: Number(lastInsertRowid) }
    },
  }
  return createSession(connection, 'BEGIN IMMEDIATE').db
}

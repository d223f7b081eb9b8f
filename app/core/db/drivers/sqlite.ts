import type Sqlite from 'better-sqlite3'
import { codedError, isCoded } from '../../errors'
import type { Database, SqlValue } from '../database'
import { createSession, type Queue } from './connection'

/** Whole numbers go in as such: the driver would store 7 as 7.0, which reads "7.0" in a text column. */
const bound = (params: readonly SqlValue[] = []) =>
  params.map((value) => (Number.isSafeInteger(value) ? BigInt(value as number) : value))

const MOST_PREPARED = 500
const prepared = new WeakMap<Sqlite.Database, Map<string, Sqlite.Statement>>()

/** Keeps the statements of an open file: most repeat, and preparing one takes as long as running it. */
function prepare(handle: Sqlite.Database, sql: string) {
  const known = prepared.get(handle) ?? new Map<string, Sqlite.Statement>()
  const statement = known.get(sql) ?? handle.prepare(sql)
  if (known.size >= MOST_PREPARED) known.clear()
  prepared.set(handle, known.set(sql, statement))
  return statement
}

/** Makes the records out of lists of values: the driver's own way takes three times as long with so many columns. */
function readRows<Row>(statement: Sqlite.Statement, params: unknown[]): Row[] {
  const rows = statement.raw().all(params) as unknown[][]
  const names = statement.columns().map(({ name }) => name)
  const empty: Record<string, unknown> = Object.fromEntries(names.map((name) => [name, null]))
  return rows.map((values) => {
    // Copies share the form of the record, which each new column would change otherwise.
    const row = { ...empty }
    names.forEach((name, index) => {
      row[name] = values[index]
    })
    return row as Row
  })
}

/** The texts for what the user can mend, by how SQLite's codes for it begin. */
const MENDABLE = [
  ['SQLITE_FULL', 'errors.diskFull'],
  ['SQLITE_READONLY', 'errors.fileReadOnly'],
] as const

function explained<T>(run: () => T): T {
  try {
    return run()
  } catch (error) {
    const known = isCoded(error) && MENDABLE.find(([code]) => error.code.startsWith(code))
    throw known ? codedError(error.code, known[1]) : error
  }
}

/** One file has one queue: while an `exclusive` runs, every other caller waits. */
export const createSqliteDatabase = (handle: () => Sqlite.Database, queue?: Queue): Database =>
  createSession(
    {
      dialect: 'sqlite',
      query: async <Row>(sql: string, params?: readonly SqlValue[]) =>
        explained(() => readRows<Row>(prepare(handle(), sql), bound(params))),
      async execute(sql, params) {
        const { changes, lastInsertRowid } = explained(() => prepare(handle(), sql).run(bound(params)))
        return { changes, lastInsertRowid: Number(lastInsertRowid) }
      },
    },
    'BEGIN IMMEDIATE',
    queue,
  )

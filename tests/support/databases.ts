/*
 * Gives each test a database in either dialect behind one lasting `Database` object, which reaches
 * the current handle through a function, so hooks can swap the handle between tests. For SQLite,
 * each test starts from a serialized image of a fresh database. For MariaDB, the database of the
 * previous test is emptied in place, and made anew only when that test ran a statement that alters
 * tables.
 */
import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { createConnection } from 'mysql2/promise'
import { afterAll, beforeAll, beforeEach, inject } from 'vitest'
import type { Database } from '../../app/core/db/database'
import type { OpenDatabase } from '../../app/core/db/drivers/connection'
import { OWN_TABLE_NAMES, OWN_TABLES, openMariaDb } from '../../app/core/db/drivers/mariadb'
import { createSqliteDatabase } from '../../app/core/db/drivers/sqlite'
import { openSqliteFile } from '../../app/core/db/drivers/sqlite-file'
import { ianseoTables } from '../../app/core/db/schema'
import { referenceRows } from '../../app/core/db/schema/reference-rows'
import { insertRows, quoteName } from '../../app/core/db/statements'

export const DIALECTS = ['sqlite', 'mysql'] as const

/** A new database, with its tables and reference rows, for each test of the file or of the `describe` around it. */
export const useDatabase = (dialect: Database['dialect']) => (dialect === 'sqlite' ? useSqlite() : useMariaDb())

function useSqlite(): Database {
  let asNew: Buffer
  let handle: Sqlite.Database
  beforeAll(() => {
    handle = openSqliteFile(':memory:')
    asNew = handle.serialize()
  })
  beforeEach(() => {
    handle.close()
    handle = new Sqlite(asNew)
  })
  afterAll(() => {
    handle.close()
  })
  return createSqliteDatabase(() => handle)
}

const SCHEMA = join(import.meta.dirname, '../../app/core/db/sql/mysql/ianseo-final-schema.sql')
/**
 * `CREATE` is not among them, because `emptyTables` drops each table that a new connection would
 * not have.
 */
const ALTERS_TABLES = /^\s*(ALTER|DROP|RENAME)\b/i

function useMariaDb(): Database {
  let open: OpenDatabase | undefined
  let altered = true
  beforeEach(async () => {
    if (open && !altered) return emptyTables(open)
    await open?.close()
    open = await createMariaDb()
    altered = false
  })
  afterAll(() => open?.close())

  const current = () => open as OpenDatabase
  return {
    dialect: 'mysql',
    query: (sql, params) => current().query(sql, params),
    execute(sql, params) {
      // Set before the statement runs, so one that fails also costs the next test a new database.
      // Changes to existing tables must go through here: the other methods do not look at their
      // SQL.
      altered ||= ALTERS_TABLES.test(sql)
      return current().execute(sql, params)
    },
    transaction: (statements) => current().transaction(statements),
    exclusive: (work, ...locks) => current().exclusive(work, ...locks),
  }
}

const createMariaDb = async () => openMariaDb(await newMariaDb(), OWN_TABLES)

/** Makes a database with Ianseo's tables on the test run's MariaDB, and answers how to reach it. */
export async function newMariaDb() {
  const answer = await fetch(inject('mariadb'))
  // The body is read before the status is checked, since it holds the socket's path on success and
  // the error message on failure.
  const socketPath = await answer.text()
  if (!answer.ok) throw new Error(socketPath)
  const database = `test_${randomUUID().replaceAll('-', '')}`
  const connection = await createConnection({ socketPath, multipleStatements: true })
  await connection.query(`CREATE DATABASE ${database} COLLATE utf8mb4_general_ci; USE ${database}`)
  await connection.query(readFileSync(SCHEMA, 'utf8'))
  await connection.end()
  return { socketPath, database, user: 'root' }
}

/** Those that a new connection finds or makes. */
const STANDING = [...Object.keys(ianseoTables), ...OWN_TABLE_NAMES]

/** Far quicker than making the tables anew. */
async function emptyTables(db: Database) {
  // Tables with reference rows are left out here, as they are deleted and refilled below whatever
  // the test did.
  const tables = STANDING.filter((table) => !referenceRows[table])
  const isFilled = tables.map((table) => `EXISTS (SELECT 1 FROM ${quoteName(table)}) AS ${quoteName(table)}`)
  const [filled = {}] = await db.query<Record<string, number>>(`SELECT ${isFilled.join(', ')}`)
  const present = await db.query<{ name: string; hasCounted: number }>(
    `SELECT table_name AS name, COALESCE(auto_increment, 1) > 1 AS hasCounted
     FROM information_schema.tables WHERE table_schema = DATABASE()`,
  )
  // A table that a test has emptied goes on counting where it was.
  const counting = present.filter(({ hasCounted }) => hasCounted).map(({ name }) => name)
  // Truncating also sets the counter back: a table that got three rows and lost them again is
  // empty, but its counter stands at 4, so it is truncated too. Tables that were not touched are
  // skipped.
  for (const table of tables.filter((name) => filled[name] || counting.includes(name))) {
    await db.execute(`TRUNCATE TABLE ${quoteName(table)}`)
  }

  for (const { name } of present) if (!STANDING.includes(name)) await db.execute(`DROP TABLE ${quoteName(name)}`)

  const emptied = Object.keys(referenceRows).map((table) => ({ sql: `DELETE FROM ${quoteName(table)}` }))
  const filledAgain = Object.entries(referenceRows).flatMap(([table, rows]) => insertRows(table, rows))
  // The deletes come first, or the old rows would collide with new ones of the same keys.
  await db.transaction([...emptied, ...filledAgain])
}

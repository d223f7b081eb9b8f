import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { createConnection } from 'mysql2/promise'
import { afterAll, beforeAll, beforeEach, inject } from 'vitest'
import type { Database, Statement } from '../../app/core/db/database'
import type { OpenDatabase } from '../../app/core/db/drivers/connection'
import { openMariaDb } from '../../app/core/db/drivers/mariadb'
import { createSqliteDatabase } from '../../app/core/db/drivers/sqlite'
import { ianseoTables } from '../../app/core/db/schema'
import { referenceRows } from '../../app/core/db/schema/reference-rows'
import { insertRows, quoteName } from '../../app/core/db/statements'

export const DIALECTS = ['sqlite', 'mysql'] as const

/**
 * A database with the full schema and its reference rows, fresh for each test of the file or of the
 * `describe` around it.
 */
export const useDatabase = (dialect: Database['dialect']) => (dialect === 'sqlite' ? useSqlite() : useMariaDb())

const readSql = (file: string) => readFileSync(join(import.meta.dirname, '../../app/core/db/sql', file), 'utf8')

const fillReferenceTables = (): Statement[] =>
  Object.entries(referenceRows).flatMap(([table, rows]) => insertRows(table, rows))

function useSqlite(): Database {
  let prepared: Buffer
  let handle: Sqlite.Database
  beforeAll(async () => {
    handle = new Sqlite(':memory:')
    handle.exec(readSql('schema.sql'))
    await createSqliteDatabase(() => handle).transaction(fillReferenceTables())
    prepared = handle.serialize()
  })
  beforeEach(() => {
    handle.close()
    handle = new Sqlite(prepared)
  })
  afterAll(() => {
    handle.close()
  })
  return createSqliteDatabase(() => handle)
}

function useMariaDb(): Database {
  let open: OpenDatabase | undefined
  beforeAll(async () => {
    open = await createMariaDb()
  })
  beforeEach(async () => {
    if (open) await emptyTables(open)
  })
  afterAll(() => open?.close())
  const current = () => open as OpenDatabase
  return {
    dialect: 'mysql',
    query: (sql, params) => current().query(sql, params),
    execute: (sql, params) => current().execute(sql, params),
    transaction: (statements) => current().transaction(statements),
    exclusive: (work, lock) => current().exclusive(work, lock),
  }
}

async function createMariaDb() {
  const answer = await fetch(inject('mariadb'))
  const socketPath = await answer.text()
  if (!answer.ok) throw new Error(socketPath)
  const database = `test_${randomUUID().replaceAll('-', '')}`
  const connection = await createConnection({ socketPath, multipleStatements: true })
  await connection.query(`CREATE DATABASE ${database} COLLATE utf8mb4_general_ci; USE ${database}`)
  await connection.query(readSql('mysql/ianseo-final-schema.sql'))
  await connection.end()
  return openMariaDb({ socketPath, database, user: 'root' })
}

async function emptyTables(db: Database) {
  const written = Object.keys(ianseoTables).filter((table) => !referenceRows[table])
  const [filled = {}] = await db.query<Record<string, number>>(
    `SELECT ${written.map((table) => `EXISTS (SELECT 1 FROM ${quoteName(table)}) AS ${quoteName(table)}`).join(', ')}`,
  )
  for (const table of written.filter((name) => filled[name])) await db.execute(`TRUNCATE TABLE ${quoteName(table)}`)
  await db.transaction([
    ...Object.keys(referenceRows).map((table) => ({ sql: `DELETE FROM ${quoteName(table)}` })),
    ...fillReferenceTables(),
  ])
}

/*
 * Turns the table definitions and reference rows into SQL files for SQLite and MySQL. The texts
 * are computed on import and held by path in schemaFiles; only a direct run writes them, so a test
 * can import and compare them.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Database, SqlValue } from '../app/core/db/database'
import { SEEDS } from '../app/core/db/drivers/sqlite-file'
import { ianseoTables, ownColumns, ownTables, type Table } from '../app/core/db/schema'
import { referenceRows } from '../app/core/db/schema/reference-rows'
import { createTableSql } from '../app/core/db/schema/sql'
import { quoteName, type RowValues } from '../app/core/db/statements'

export const SQL_FOLDER = join(import.meta.dirname, '../app/core/db/sql')

const NOTE = '-- Written by `npm run schema` from core/db/schema.\n\n'

/**
 * Doubles single quotes, so that l'arc becomes 'l''arc'; null and undefined both give the keyword
 * null.
 */
const literal = (value: SqlValue = null) =>
  typeof value === 'string' ? `'${value.replaceAll("'", "''")}'` : String(value)

/**
 * The columns come from the first row alone, so every row needs the same keys in the same order.
 */
const insertSql = (table: string, rows: RowValues[]) =>
  `INSERT INTO ${quoteName(table)} (${Object.keys(rows[0] ?? {})
    .map(quoteName)
    .join(', ')}) VALUES\n${rows.map((row) => `  (${Object.values(row).map(literal).join(', ')})`).join(',\n')};\n`

/**
 * Sorting by name keeps the output the same when definitions change places.
 */
const createSql = (dialect: Database['dialect'], tables: Record<string, Table>) =>
  Object.entries(tables)
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([name, table]) => `${createTableSql(dialect, name, table)}\n`)
    .join('\n')

/**
 * Own tables and columns go into the SQLite schema only; the MySQL file is made from ianseoTables
 * as they stand.
 */
const sqliteTables = Object.fromEntries(
  Object.entries({ ...ianseoTables, ...ownTables }).map(([name, table]) => [name, { ...table, ...ownColumns[name] }]),
)

/** The text of every generated file, by its path below `core/db/sql`. */
export const schemaFiles: Record<string, string> = {
  'schema.sql': `${NOTE}PRAGMA foreign_keys = OFF;\n\n${createSql('sqlite', sqliteTables)}`,
  ...Object.fromEntries(
    Object.entries(SEEDS).map(([table, seed]) => [
      `migrations/${seed}.sql`,
      `${NOTE}${insertSql(table, referenceRows[table]!)}`,
    ]),
  ),
  'mysql/ianseo-final-schema.sql': `${NOTE}${createSql('mysql', ianseoTables)}\n${Object.entries(referenceRows)
    .map(([table, rows]) => insertSql(table, rows))
    .join('\n')}`,
}

// The folders have to exist already, as writeFileSync creates none.
if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  for (const [file, sql] of Object.entries(schemaFiles)) writeFileSync(join(SQL_FOLDER, file), sql)
}

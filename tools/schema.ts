import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Database, SqlValue } from '../app/core/db/database'
import { ianseoTables, ownTables, type Table } from '../app/core/db/schema'
import { referenceRows } from '../app/core/db/schema/reference-rows'
import { createTableSql } from '../app/core/db/schema/sql'
import { quoteName, type RowValues } from '../app/core/db/statements'

const NOTE = '-- Written by `npm run schema` from core/db/schema.\n\n'

const literal = (value: SqlValue = null) =>
  typeof value === 'string' ? `'${value.replaceAll("'", "''")}'` : String(value)

const insertSql = (table: string, rows: RowValues[]) =>
  `INSERT INTO ${quoteName(table)} (${Object.keys(rows[0] ?? {})
    .map(quoteName)
    .join(', ')}) VALUES\n${rows.map((row) => `  (${Object.values(row).map(literal).join(', ')})`).join(',\n')};\n`

const createSql = (dialect: Database['dialect'], tables: Record<string, Table>) =>
  Object.entries(tables)
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([name, table]) => `${createTableSql(dialect, name, table)}\n`)
    .join('\n')

const seeds: Record<string, string> = {
  '004-seed-grids.sql': 'Grids',
  '005-seed-phases.sql': 'Phases',
}

/** The text of every generated file, by its path below `core/db/sql`. */
export const schemaFiles: Record<string, string> = {
  'schema.sql': `${NOTE}PRAGMA foreign_keys = OFF;\n\n${createSql('sqlite', { ...ianseoTables, ...ownTables })}`,
  ...Object.fromEntries(
    Object.entries(seeds).map(([file, table]) => [
      `migrations/${file}`,
      NOTE + insertSql(table, referenceRows[table]!),
    ]),
  ),
  'mysql/ianseo-final-schema.sql': `${NOTE}${createSql('mysql', ianseoTables)}\n${Object.entries(referenceRows)
    .map(([table, rows]) => insertSql(table, rows))
    .join('\n')}`,
}

export const SQL_FOLDER = join(import.meta.dirname, '../app/core/db/sql')

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  for (const [file, sql] of Object.entries(schemaFiles)) {
    const path = join(SQL_FOLDER, file)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, sql)
  }
}

import { groupBy } from '../collections'
import type { Database } from './database'
import type { RowValues } from './statements'

export interface LiveColumn {
  name: string
  /** The declared type in lower case. */
  type: string
  nullable: 0 | 1
  /** 1 where the column is neither nullable nor filled by a default. */
  required: 0 | 1
  /** 1 where it is part of the primary key. */
  key: 0 | 1
}

const QUESTIONS = {
  sqlite: `
    SELECT tables.name AS "table", columns.name, lower(columns.type) AS type, NOT "notnull" AS nullable,
      "notnull" AND dflt_value IS NULL AS required, pk > 0 AS "key"
    FROM sqlite_schema AS tables, pragma_table_info(tables.name) AS columns WHERE tables.type = 'table'`,
  mysql: `
    SELECT table_name AS \`table\`, column_name AS name, column_type AS type, is_nullable = 'YES' AS nullable,
      is_nullable = 'NO' AND column_default IS NULL AND extra NOT LIKE '%auto_increment%' AS required,
      column_key = 'PRI' AS \`key\`
    FROM information_schema.columns WHERE table_schema = DATABASE()`,
}
const NAMED = { sqlite: 'tables.name = ?', mysql: 'table_name = ? ORDER BY ordinal_position' }

/** A table's columns as the database has them, which may be older or newer than the schema; none without the table. */
export const tableColumns = (db: Database, table: string) =>
  db.query<LiveColumn>(`${QUESTIONS[db.dialect]} AND ${NAMED[db.dialect]}`, [table])

/** The columns of all tables at once. Some systems keep the tables' names in lower case, so they are asked for that way. */
export async function readSchema(db: Database) {
  const columns = await db.query<LiveColumn & { table: string }>(QUESTIONS[db.dialect])
  const tables = groupBy(columns, ({ table }) => table.toLowerCase())
  return (table: string): readonly LiveColumn[] => tables.get(table.toLowerCase()) ?? []
}
export type LiveSchema = Awaited<ReturnType<typeof readSchema>>

/** The rows without the columns that this database lacks; without the table, nothing is left of them. */
export async function fitRows(db: Database, table: string, rows: readonly RowValues[]): Promise<RowValues[]> {
  const columns = new Set((await tableColumns(db, table)).map(({ name }) => name))
  return rows.map((row) => Object.fromEntries(Object.entries(row).filter(([name]) => columns.has(name))))
}

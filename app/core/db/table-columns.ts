import type { Database } from './database'
import type { RowValues } from './statements'

export interface LiveColumn {
  name: string
  /** The declared type in lower case. */
  type: string
  /** 1 where the column is neither nullable nor filled by a default. */
  required: 0 | 1
  /** 1 where it is part of the primary key. */
  key: 0 | 1
}

const QUESTIONS = {
  sqlite: `SELECT name, lower(type) AS type, "notnull" AND dflt_value IS NULL AS required, pk > 0 AS "key"
    FROM pragma_table_info(?)`,
  mysql: `SELECT column_name AS name, column_type AS type, column_key = 'PRI' AS \`key\`,
      is_nullable = 'NO' AND column_default IS NULL AND extra NOT LIKE '%auto_increment%' AS required
    FROM information_schema.columns WHERE table_schema = DATABASE() AND table_name = ? ORDER BY ordinal_position`,
}

/** A table's columns as the database has them, which may be older or newer than the schema; none without the table. */
export const tableColumns = (db: Database, table: string) => db.query<LiveColumn>(QUESTIONS[db.dialect], [table])

/** The rows without the columns that this database lacks; without the table, nothing is left of them. */
export async function fitRows(db: Database, table: string, rows: readonly RowValues[]): Promise<RowValues[]> {
  const columns = new Set((await tableColumns(db, table)).map(({ name }) => name))
  return rows.map((row) => Object.fromEntries(Object.entries(row).filter(([name]) => columns.has(name))))
}

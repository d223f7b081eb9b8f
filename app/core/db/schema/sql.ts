import type { Database } from '../database'
import { quoteName } from '../statements'
import type { Column, Table } from './columns'

type Dialect = Database['dialect']

const columnSql = (dialect: Dialect, name: string, column: Column) =>
  [
    quoteName(name),
    column[dialect],
    !column.nullable && 'NOT NULL',
    column.default !== undefined && `DEFAULT ${column.default}`,
    // SQLite numbers the rows of a table whose primary key is one integer column by itself.
    column.autoIncrement && dialect === 'mysql' && 'AUTO_INCREMENT',
  ]
    .filter(Boolean)
    .join(' ')

const keySql = (kind: string, table: Table, mark: 'key' | 'unique') => {
  const columns = Object.keys(table).filter((name) => table[name]?.[mark])
  return columns.length ? [`${kind} (${columns.map(quoteName).join(', ')})`] : []
}

/** Marks the tables that this system made: Ianseo's own, which it may find on MariaDB, are never altered. */
export const MADE_HERE = 'Made by Marwen'

export function createTableSql(dialect: Dialect, name: string, table: Table): string {
  const lines = [
    ...Object.entries(table).map(([column, definition]) => columnSql(dialect, column, definition)),
    ...keySql('PRIMARY KEY', table, 'key'),
    ...(dialect === 'mysql' ? keySql('UNIQUE KEY', table, 'unique') : []),
  ]
  const options =
    dialect === 'mysql'
      ? ` ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_general_ci COMMENT='${MADE_HERE}'`
      : ''
  return `CREATE TABLE IF NOT EXISTS ${quoteName(name)} (\n  ${lines.join(',\n  ')}\n)${options};`
}

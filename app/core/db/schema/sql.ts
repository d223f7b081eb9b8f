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

/** The names of a table's primary key, in order. */
export const primaryKey = (table: Table) => Object.keys(table).filter((name) => table[name]?.key)

export function createTableSql(dialect: Dialect, name: string, table: Table): string {
  const keySql = (kind: string, columns: string[]) =>
    columns.length ? [`${kind} (${columns.map(quoteName).join(', ')})`] : []
  const lines = [
    ...Object.entries(table).map(([column, definition]) => columnSql(dialect, column, definition)),
    ...keySql('PRIMARY KEY', primaryKey(table)),
    ...(dialect === 'mysql'
      ? keySql(
          'UNIQUE KEY',
          Object.keys(table).filter((column) => table[column]?.unique),
        )
      : []),
  ]
  const options = dialect === 'mysql' ? ' ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_general_ci' : ''
  return `CREATE TABLE IF NOT EXISTS ${quoteName(name)} (\n  ${lines.join(',\n  ')}\n)${options};`
}

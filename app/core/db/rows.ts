/*
 * Builds whole rows in memory from the column definitions, so that a caller names just the values
 * that matter.
 */
import { type Column, type Row, type Table, ZERO_DATE, ZERO_DATE_TIME, ZERO_TIME } from './schema/columns'

const EMPTY: Record<string, unknown> = { DATE: ZERO_DATE, TIME: ZERO_TIME, DATETIME: ZERO_DATE_TIME }

function emptyValue({ sqlite, mysql, nullable, default: fallback }: Column) {
  if (nullable) return null
  if (sqlite === 'BLOB') return new Uint8Array()
  if (sqlite !== 'TEXT') return Number(fallback ?? 0)
  // A quoted default loses its quotes; CURRENT_TIMESTAMP has none, so such a column comes out as
  // ''.
  return fallback?.startsWith("'") ? fallback.slice(1, -1) : (EMPTY[mysql] ?? '')
}

const emptyRows = new Map<Table, object>()

function emptyRow(table: Table) {
  const row =
    emptyRows.get(table) ??
    Object.fromEntries(Object.entries(table).map(([name, column]) => [name, emptyValue(column)]))
  // Kept for each table and spread into every new row: the empty byte arrays in it are shared, so
  // replace them instead of writing into them.
  emptyRows.set(table, row)
  return row
}

/** A whole row of a table: the given values, and in every other column its default, or nothing. */
export const rowOf = <T extends Table>(table: T, values: Partial<Row<T>>): Row<T> => ({
  ...(emptyRow(table) as Row<T>),
  ...values,
})

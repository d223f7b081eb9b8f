import { type Column, type Row, type Table, ZERO_DATE, ZERO_DATE_TIME, ZERO_TIME } from '../../app/core/db/schema'

const EMPTY: Record<string, unknown> = { DATE: ZERO_DATE, TIME: ZERO_TIME, DATETIME: ZERO_DATE_TIME }

function emptyValue({ sqlite, mysql, nullable, default: fallback }: Column) {
  if (nullable) return null
  if (sqlite === 'BLOB') return new Uint8Array()
  if (sqlite !== 'TEXT') return Number(fallback ?? 0)
  return fallback?.startsWith("'") ? fallback.slice(1, -1) : (EMPTY[mysql] ?? '')
}

/** A whole row of a table: the given values, and the column's default, or nothing, in every other column. */
export const rowOf = <T extends Table>(table: T, values: Partial<Row<T>>): Row<T> => ({
  ...(Object.fromEntries(Object.entries(table).map(([name, column]) => [name, emptyValue(column)])) as Row<T>),
  ...values,
})

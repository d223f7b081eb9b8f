import type { Database, SqlValue, Statement } from './database'

export type RowValues = Record<string, SqlValue>
type Dialect = Database['dialect']

/** SQLite takes 32,766 parameters a statement and MariaDB 65,535: both hold this many. */
export const MAX_PARAMS = 30_000

const IDENTIFIER = /^\w+$/

/** A table or column name, ready for a statement's text. */
export function quoteName(name: string): string {
  if (!IDENTIFIER.test(name)) throw new Error(`Not a table or column name: ${name}`)
  return `\`${name}\``
}

const names = (columns: readonly string[]) => columns.map(quoteName).join(', ')

/** As many comma-separated placeholders as there are values; an empty list matches nothing. */
export const placeholders = (values: readonly unknown[]) => (values.length ? values.map(() => '?').join(', ') : 'NULL')

/** The condition that finds the rows with these values, which go along as parameters. */
export const matching = (key: RowValues) =>
  Object.keys(key)
    .map((column) => `${quoteName(column)} = ?`)
    .join(' AND ')

export function insertRow(table: string, row: RowValues): Statement {
  const columns = Object.keys(row)
  return {
    sql: `INSERT INTO ${quoteName(table)} (${names(columns)}) VALUES (${placeholders(columns)})`,
    params: Object.values(row),
  }
}

/** Inserts rows in as few statements as the databases take. Unless others are named, all have the columns of the first. */
export function insertRows(
  table: string,
  rows: readonly RowValues[],
  columns: readonly string[] = Object.keys(rows[0] ?? {}),
): Statement[] {
  if (!columns.length) return []
  const head = `INSERT INTO ${quoteName(table)} (${names(columns)}) VALUES `
  const tuple = `(${placeholders(columns)})`
  const size = Math.floor(MAX_PARAMS / columns.length)
  const statements: Statement[] = []
  for (let start = 0; start < rows.length; start += size) {
    const part = rows.slice(start, start + size)
    statements.push({
      sql: head + part.map(() => tuple).join(', '),
      params: part.flatMap((row) => columns.map((column) => row[column] ?? null)),
    })
  }
  return statements
}

/** Inserts the row, or updates its other columns where a row with the same primary key stands. */
export function upsertRow(dialect: Dialect, table: string, row: RowValues, key: readonly string[]): Statement {
  const { sql, params } = insertRow(table, row)
  const others = Object.keys(row).filter((column) => !key.includes(column))
  // With nothing to update, setting a key column to itself leaves the row as it stands.
  const changed = (others.length ? others : key).map(quoteName)
  const clause =
    dialect === 'mysql'
      ? `ON DUPLICATE KEY UPDATE ${changed.map((column) => `${column} = VALUES(${column})`).join(', ')}`
      : `ON CONFLICT (${names(key)}) DO UPDATE SET ${changed.map((column) => `${column} = excluded.${column}`).join(', ')}`
  return { sql: `${sql} ${clause}`, params }
}

export const updateRows = (table: string, changes: RowValues, key: RowValues): Statement => ({
  sql: `UPDATE ${quoteName(table)} SET ${Object.keys(changes)
    .map((column) => `${quoteName(column)} = ?`)
    .join(', ')} WHERE ${matching(key)}`,
  params: [...Object.values(changes), ...Object.values(key)],
})

export const deleteRows = (table: string, key: RowValues): Statement => ({
  sql: `DELETE FROM ${quoteName(table)} WHERE ${matching(key)}`,
  params: Object.values(key),
})

interface RowUpdate {
  key: RowValues
  changes: RowValues
}

/** Gives each row its own values, and all of them those of `stamp`. */
function updateTogether(table: string, rows: readonly RowUpdate[], stamp: RowValues): Statement {
  const [{ key, changes } = { key: {}, changes: {} }] = rows
  if (rows.length === 1) return updateRows(table, { ...changes, ...stamp }, key)
  const isOwn = `(${matching(key)})`
  const valuesByRow = [...new Set(rows.flatMap((row) => Object.keys(row.changes)))].map((column) => {
    const changed = rows.filter((row) => column in row.changes)
    const cases = changed.map(() => `WHEN ${isOwn} THEN ?`).join(' ')
    return {
      sql: `${quoteName(column)} = CASE ${cases} ELSE ${quoteName(column)} END`,
      params: changed.flatMap((row) => [...Object.values(row.key), row.changes[column]!]),
    }
  })
  const stamps = Object.entries(stamp).map(([column, value]) => ({ sql: `${quoteName(column)} = ?`, params: [value] }))
  const set = [...valuesByRow, ...stamps]
  return {
    sql: `UPDATE ${quoteName(table)} SET ${set.map(({ sql }) => sql).join(', ')} WHERE ${rows.map(() => isOwn).join(' OR ')}`,
    params: [...set, ...rows.map((row) => ({ params: Object.values(row.key) }))].flatMap(({ params }) => params),
  }
}

/** Each row is looked for among all those of its statement. */
const MOST_TOGETHER = 50

/** Updates many rows a statement, since each one is a trip to MariaDB. */
const updateEach = (table: string, rows: readonly RowUpdate[], stamp: RowValues): Statement[] =>
  Array.from({ length: Math.ceil(rows.length / MOST_TOGETHER) }, (_, index) =>
    updateTogether(table, rows.slice(index * MOST_TOGETHER, (index + 1) * MOST_TOGETHER), stamp),
  )

/**
 * Turns the stored rows into the wanted ones and writes only what differs. `stamp` holds columns that each written
 * row takes besides.
 */
export function alignRows(
  table: string,
  key: readonly string[],
  stored: readonly RowValues[],
  wanted: readonly RowValues[],
  stamp: RowValues = {},
): Statement[] {
  const keyOf = (row: RowValues) => Object.fromEntries(key.map((column) => [column, row[column] ?? null]))
  function idOf(row: RowValues) {
    let id = ''
    for (const column of key) id += `${row[column]}|`
    return id
  }
  const remaining = new Map(stored.map((row) => [idOf(row), row]))
  const added: RowValues[] = []
  const updates: RowUpdate[] = []
  for (const row of wanted) {
    const id = idOf(row)
    const old = remaining.get(id)
    if (!old) {
      added.push({ ...row, ...stamp })
      continue
    }
    remaining.delete(id)
    const changes: RowValues = {}
    for (const column in row) if (row[column] !== old[column]) changes[column] = row[column]!
    if (Object.keys(changes).length) updates.push({ key: keyOf(row), changes })
  }
  const deletes = [...remaining.values()].map((row) => deleteRows(table, keyOf(row)))
  return [...deletes, ...updateEach(table, updates, stamp), ...insertRows(table, added)]
}

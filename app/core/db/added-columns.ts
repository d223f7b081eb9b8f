import type { Database, SqlValue } from './database'
import { ianseoTables, ownTables } from './schema'
import { MADE_HERE } from './schema/sql'
import { quoteName, type RowValues } from './statements'
import { type LiveColumn, readSchema } from './table-columns'

// Ianseo's tables have columns that no screen knows. Its files bring them along, and must get them back.

export const isKnownColumn = (table: string, column: string) => Object.hasOwn(ianseoTables[table] ?? {}, column)

/** Tells which tables may gain columns: all of SQLite's, and on MariaDB those that this system made. */
export async function tablesMadeHere(db: Database): Promise<(table: string) => boolean> {
  if (db.dialect === 'sqlite') return () => true
  const made = await db.query<{ name: string }>(
    'SELECT table_name AS name FROM information_schema.tables WHERE table_schema = DATABASE() AND table_comment = ?',
    [MADE_HERE],
  )
  // Some systems keep the names of tables in lower case.
  const names = new Set(made.map(({ name }) => name.toLowerCase()))
  return (table) => names.has(table.toLowerCase())
}

const NAME = /^[A-Za-z]\w{0,63}$/
const MOST_ADDED = 100

/** Queries that join two tables name a column as if there were one of that name, and every object here has some by itself. */
const RESERVED = new Set(
  [
    ...Object.values({ ...ianseoTables, ...ownTables }).flatMap(Object.keys),
    ...Object.getOwnPropertyNames(Object.prototype),
    'rowid',
  ].map((name) => name.toLowerCase()),
)

/** A text column garbles what is no text, and none holds a list. */
export const canHold = ({ type }: LiveColumn, value: SqlValue) =>
  typeof value !== 'object' || value === null || (value instanceof Uint8Array && !/text|char/.test(type))

/** The columns that a table lacks for the rows, and whether they are to hold bytes. */
function lackingColumns(
  table: string,
  rows: readonly RowValues[],
  present: readonly LiveColumn[],
): Map<string, boolean> {
  const known = new Set(present.flatMap(({ name }) => (isKnownColumn(table, name) ? name : [])))
  const columns = new Map(present.map((column) => [column.name, column]))
  const lacking = new Map<string, boolean>()
  for (const row of rows) {
    for (const name in row) {
      if (known.has(name)) continue
      const value = row[name]!
      const column = columns.get(name)
      if (value === null || (column && canHold(column, value))) continue
      lacking.set(name, lacking.get(name) || value instanceof Uint8Array)
    }
  }
  return lacking
}

/** MariaDB commits whatever is under way, and could make everybody wait for a table that is in use. */
function alterations(dialect: Database['dialect'], table: string, columns: ReadonlyMap<string, boolean>): string[] {
  const names = [...columns]
  // Without a type, so that numbers, texts and bytes come back as they were.
  if (dialect === 'sqlite')
    return names.map(([name]) => `ALTER TABLE ${quoteName(table)} ADD COLUMN ${quoteName(name)}`)
  // What stands in these comments, MySQL does not know.
  const added = names.map(
    ([name, holdsBytes]) =>
      `ADD COLUMN /*M! IF NOT EXISTS */ ${quoteName(name)} ${holdsBytes ? 'MEDIUMBLOB' : 'MEDIUMTEXT'} NULL`,
  )
  return added.length ? [`ALTER TABLE ${quoteName(table)} /*M! WAIT 2 */ ${added.join(', ')}, ALGORITHM=INSTANT`] : []
}

/** Chooses the columns that a table may gain for the rows. */
function additionsFor(table: string, present: readonly LiveColumn[], lacking: ReadonlyMap<string, boolean>) {
  if (!lacking.size) return new Map<string, boolean>()
  const taken = new Set([...RESERVED, ...present.map(({ name }) => name.toLowerCase())])
  const room = MOST_ADDED - present.filter(({ name }) => !isKnownColumn(table, name)).length
  const added = new Map<string, boolean>()
  for (const [name, holdsBytes] of lacking) {
    if (added.size >= room || !NAME.test(name) || taken.has(name.toLowerCase())) continue
    taken.add(name.toLowerCase())
    added.set(name, holdsBytes)
  }
  return added
}

/**
 * Gives tables the columns that they lack for rows from elsewhere. Answers those that they still lack. On MariaDB this
 * ends a transaction.
 */
export async function addColumns(db: Database, rowsByTable: Readonly<Record<string, readonly RowValues[]>>) {
  const [columnsOf, isMadeHere] = await Promise.all([readSchema(db), tablesMadeHere(db)])
  const lost: Record<string, string[]> = {}
  for (const [table, rows] of Object.entries(rowsByTable)) {
    const present = columnsOf(table)
    const lacking = present.length ? lackingColumns(table, rows, present) : new Map<string, boolean>()
    const added = isMadeHere(table) ? additionsFor(table, present, lacking) : new Map<string, boolean>()
    try {
      for (const sql of alterations(db.dialect, table, added)) await db.execute(sql)
    } catch (error) {
      if (db.dialect === 'sqlite') throw error
      // Somebody works on the table, or its rows have no room left.
      added.clear()
    }
    const names = [...lacking.keys()].filter((name) => !added.has(name))
    if (names.length) lost[table] = names
  }
  return lost
}

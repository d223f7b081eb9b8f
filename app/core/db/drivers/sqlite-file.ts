import { mkdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { isCoded } from '../../errors'
import { ZERO_DATE_TIME } from '../schema'
import { quoteName } from '../statements'

/** The scripts that fill reference tables, run where the table is empty. */
export const SEEDS = {
  Grids: '004-seed-grids',
  Phases: '005-seed-phases',
  IrmTypes: '006-seed-irm-types',
  InvolvedType: '007-seed-involved-types',
  TourTypes: '008-seed-tour-types',
  Targets: '009-seed-targets',
}

/** Holds all that a search of the licence base looks at. */
const LICENCE_INDEX = 'CREATE INDEX IF NOT EXISTS LookUpWords ON LookUpEntries (LueWords, LueIocCode, LueDefault)'

interface ColumnInfo {
  name: string
  type: string
  notnull: 0 | 1
  dflt_value: string | null
}

const readSql = (file: string) => readFileSync(join(import.meta.dirname, '../sql', `${file}.sql`), 'utf8')

/** Whether a file is none of SQLite's, or damaged. */
export const isUnreadable = (error: unknown) => isCoded(error) && /^SQLITE_(CORRUPT|NOTADB)/.test(error.code)

/**
 * Opens a file with the whole schema: makes a new one, and brings an older one up to date. `scripts` run at every
 * opening, once the tables are complete.
 */
export function openSqliteFile(file: string, ...scripts: string[]): Sqlite.Database {
  mkdirSync(dirname(file), { recursive: true })
  const handle = new Sqlite(file)
  try {
    const schema = readSql('schema')
    // Otherwise a power cut could take back the last change, which its user saw saved.
    handle.pragma('synchronous = EXTRA')
    // Long imports take twice as long with as little as Node's own engine keeps.
    handle.pragma('cache_size = -16000')
    // The schema's own line to this effect does nothing within a transaction.
    handle.pragma('foreign_keys = OFF')
    const prepare = handle.transaction(() => {
      handle.exec(schema)
      addMissingColumns(handle, schema)
      handle.exec(LICENCE_INDEX)
      for (const script of scripts) handle.exec(readSql(script))
      for (const [table, seed] of Object.entries(SEEDS)) {
        if (!handle.prepare(`SELECT 1 FROM ${quoteName(table)}`).get()) handle.exec(readSql(`migrations/${seed}`))
      }
    })
    prepare.immediate()
    return handle
  } catch (error) {
    handle.close()
    throw error
  }
}

/** Gives the tables of an older file the columns that the schema has gained since. */
function addMissingColumns(handle: Sqlite.Database, schema: string) {
  const current = new Sqlite(':memory:')
  try {
    current.exec(schema)
    const tables = current.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").pluck().all() as string[]
    for (const table of tables) {
      // An import may have added a column of this name, in other letters.
      const present = columnsOf(handle, table).map((column) => column.name.toLowerCase())
      for (const column of columnsOf(current, table)) {
        if (present.includes(column.name.toLowerCase())) continue
        handle.exec(
          `ALTER TABLE ${quoteName(table)} ADD COLUMN ${quoteName(column.name)} ${column.type} ${fill(column)}`,
        )
      }
    }
  } finally {
    current.close()
  }
}

const columnsOf = (handle: Sqlite.Database, table: string) =>
  handle.pragma(`table_info(${quoteName(table)})`) as ColumnInfo[]

/** What an added column holds in the rows that stand. */
function fill({ type, notnull, dflt_value: declared }: ColumnInfo): string {
  // SQLite adds no column whose default it has to compute.
  const value = declared === 'CURRENT_TIMESTAMP' ? `'${ZERO_DATE_TIME}'` : declared
  if (notnull) return `NOT NULL DEFAULT ${value ?? (type === 'TEXT' ? "''" : '0')}`
  return value === null ? '' : `DEFAULT ${value}`
}

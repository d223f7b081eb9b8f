import { closeSync, fsyncSync, openSync, writeSync } from 'node:fs'
import Sqlite from 'better-sqlite3'
import { escape as literalOf } from 'mysql2'
import { quoteName, type RowValues } from '../../../../core/db/statements'

const textOf = (value: unknown) => (value === null || value instanceof Uint8Array ? value : String(value))

/**
 * Writes rows into a copy's two files: an SQLite database without keys, whose values are texts or bytes, and SQL that
 * adds them to a MariaDB where they are missing. Close it before the files are read.
 */
export function openMirror(sqliteFile: string, sqlFile?: string) {
  const database = new Sqlite(sqliteFile)
  database.pragma('journal_mode = OFF')
  const dump = sqlFile === undefined ? undefined : openSync(sqlFile, 'w')
  const insertions = new Map<string, { insert: Sqlite.Statement; columns: string[]; head: string }>()

  function begin(table: string, row: RowValues) {
    const columns = Object.keys(row)
    const names = columns.map(quoteName)
    database.exec(`CREATE TABLE ${quoteName(table)} (${names.map((name) => `${name} TEXT`).join(', ')})`)
    return {
      columns,
      insert: database.prepare(`INSERT INTO ${quoteName(table)} VALUES (${names.map(() => '?').join(', ')})`),
      head: `INSERT IGNORE INTO ${quoteName(table)} (${names.join(', ')}) VALUES (`,
    }
  }

  const write = (text: string) => dump !== undefined && writeSync(dump, text)

  return {
    /** The first line of the SQL. */
    title: (text: string) => write(`-- ${text}\nSET FOREIGN_KEY_CHECKS=0;\n`),

    add(table: string, rows: readonly RowValues[]) {
      if (!rows.length) return
      const insertion = insertions.get(table) ?? begin(table, rows[0]!)
      insertions.set(table, insertion)
      const { insert, columns, head } = insertion
      write(`\n-- Table: ${table}\n`)
      database.transaction(() => {
        for (const row of rows) {
          const values = columns.map((column) => textOf(row[column] ?? null))
          insert.run(values)
          write(`${head}${values.map((value) => literalOf(value as string | Buffer | null)).join(', ')});\n`)
        }
      })()
    },

    close() {
      database.close()
      write('\nSET FOREIGN_KEY_CHECKS=1;')
      if (dump === undefined) return
      fsyncSync(dump)
      closeSync(dump)
    },
  }
}

/*
 * Opens a recovery kit, a ZIP file with a manifest, a SQLite database and perhaps a diagnostic
 * report, and returns an object that answers queries on it. SQLite is started once and shared by
 * all kits, while each kit has its own database, which whoever opened it has to close.
 */
import type { Database, SqlJsStatic } from 'sql.js'
import initSqlJs from 'sql.js/dist/sql-wasm-inline.js'
import type { Diagnostic, KitManifest } from '../core/backup/manifest'
import { readZip } from './zip-reader'

export type KitRow = Record<string, unknown>

/** An opened recovery kit. Its database is a copy in memory. */
export interface Kit {
  manifest: Partial<KitManifest>
  diagnostic: Partial<Diagnostic> | null
  hasTable(name: string): boolean
  /** No rows where the query fails. */
  query(sql: string, params?: string[]): KitRow[]
  /** The database as a file. */
  export(): Uint8Array<ArrayBuffer>
  close(): void
}

let engine: Promise<SqlJsStatic> | undefined

/** Starts SQLite, which this page brings along. */
export function loadSqliteEngine() {
  // Keeps the promise, not its outcome, so calls made during the start share it.
  engine ??= initSqlJs()
  return engine
}

function query(database: Database, sql: string, params: string[] = []): KitRow[] {
  try {
    const statement = database.prepare(sql, params)
    const rows: KitRow[] = []
    while (statement.step()) rows.push(statement.getAsObject())
    statement.free()
    return rows
  } catch {
    return []
  }
}

const parse = (bytes: Uint8Array) => JSON.parse(new TextDecoder().decode(bytes))

export async function openKit(file: Blob): Promise<Kit> {
  const { Database } = await loadSqliteEngine()
  const read = readZip(await file.arrayBuffer())
  const manifest = await read('manifest.json')
  if (!manifest) throw new Error('manifest.json not found in Recovery Kit.')
  const diagnostic = await read('diagnostic.json')
  const bytes = await read('database.sqlite')
  if (!bytes) throw new Error('database.sqlite not found in Recovery Kit.')
  const database = new Database(bytes)
  // A manifest.json that holds null becomes an empty object, so its readers can take fields from
  // it.
  return {
    manifest: parse(manifest) ?? {},
    diagnostic: diagnostic ? parse(diagnostic) : null,
    hasTable: (name) =>
      query(database, "SELECT 1 FROM sqlite_schema WHERE type = 'table' AND name = ?", [name]).length > 0,
    query: (sql, params) => query(database, sql, params),
    // These are the bytes from the ZIP, not a new export of the database in memory.
    export: () => bytes,
    close: () => database.close(),
  }
}

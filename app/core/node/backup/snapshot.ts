import Sqlite from 'better-sqlite3'
import { IANSEO_BACKUP_TABLES } from '../../backup/backup.constants'
import { quoteName } from '../../db/statements'
import { messageOf } from '../../errors'

export interface Inspection {
  /** What SQLite found; "ok" for a sound file. */
  integrity?: string
  tableCount?: number
  /** The number of rows in those of Ianseo's tables that matter most. */
  tables: Record<string, number>
  /** Why the file could not be examined. */
  error?: string
}

/** Examines a database that nobody works on. With a large one this takes a while: run it in a thread of its own. */
export function inspectSnapshot(file: string): Inspection {
  const tables: Inspection['tables'] = {}
  let snapshot: Sqlite.Database | undefined
  try {
    snapshot = new Sqlite(file, { readonly: true, fileMustExist: true })
    const integrity = String(snapshot.pragma('integrity_check', { simple: true }))
    const names = snapshot.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").pluck().all()
    for (const table of IANSEO_BACKUP_TABLES) {
      if (!names.includes(table)) continue
      tables[table] = snapshot
        .prepare(`SELECT COUNT(*) FROM ${quoteName(table)}`)
        .pluck()
        .get() as number
    }
    return { integrity, tableCount: names.length, tables }
  } catch (error) {
    return { tables, error: messageOf(error) }
  } finally {
    snapshot?.close()
  }
}

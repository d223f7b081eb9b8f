import { closeSync, copyFileSync, fsyncSync, openSync, renameSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import Sqlite from 'better-sqlite3'
import { createQueue } from '../../core/db/drivers/connection'
import { createSqliteDatabase } from '../../core/db/drivers/sqlite'
import { openSqliteFile } from '../../core/db/drivers/sqlite-file'

/** Owns the desktop's database file, which opens on first use. Nothing else opens it. */
export function createDesktopDbService({ dataFolder }: { dataFolder: string }) {
  const dbPath = join(dataFolder, 'marwen.sqlite')
  const queue = createQueue()
  let handle: Sqlite.Database | undefined

  function open() {
    handle ??= openDesktopFile(dbPath)
    return handle
  }
  function close() {
    handle?.close()
    handle = undefined
  }

  return {
    /** Serves the page and the host's own services alike. */
    database: createSqliteDatabase(open, queue),

    initialize() {
      open()
      return { initialized: true as const, dbPath }
    },

    health() {
      const live = open()
      const tables = live.prepare("SELECT COUNT(*) FROM sqlite_schema WHERE type = 'table'").pluck()
      return {
        initialized: true,
        dbPath,
        engine: 'SQLite',
        journalMode: orNull(() => live.pragma('journal_mode', { simple: true }) as string),
        foreignKeys: orNull(() => live.pragma('foreign_keys', { simple: true }) as number),
        tableCount: orNull(() => tables.get() as number) ?? 0,
        databaseSizeBytes: statSync(dbPath, { throwIfNoEntry: false })?.size ?? 0,
      }
    },

    /** Copies what is committed, while others go on working. */
    async backupTo(destPath: string) {
      open()
      const reader = new Sqlite(dbPath, { readonly: true, timeout: 0 })
      try {
        // The driver takes a file that is locked at the start for an empty one.
        while (!(await reader.backup(destPath)).totalPages) await pause(50)
      } finally {
        reader.close()
      }
      return { ok: true, destPath }
    },

    /** Puts a copy of the snapshot in the file's place, once it proved sound and the work under way has ended. */
    async replaceDatabase(sourcePath: string) {
      const incoming = `${dbPath}.incoming`
      try {
        copyFileSync(sourcePath, incoming)
        checkSnapshot(incoming)
        openDesktopFile(incoming).close()
        storeSafely(incoming)
        await queue.run(async () => {
          close()
          // What an unreadable file left behind would be written into the new one.
          for (const rest of ['-journal', '-wal', '-shm']) rmSync(dbPath + rest, { force: true })
          renameSync(incoming, dbPath)
          open()
        })
      } finally {
        rmSync(incoming, { force: true })
      }
      return { ok: true, restoredFrom: sourcePath }
    },

    close,
  }
}
export type DesktopDbService = ReturnType<typeof createDesktopDbService>

const openDesktopFile = (file: string) => openSqliteFile(file, 'migrations/001-init')

/** A damaged file must not keep the user from learning where it lies. */
function orNull<T>(question: () => T): T | null {
  try {
    return question()
  } catch {
    return null
  }
}

/** The rename could outlast a power cut that the file's content does not. */
function storeSafely(file: string) {
  const handle = openSync(file, 'r+')
  fsyncSync(handle)
  closeSync(handle)
}

function checkSnapshot(file: string) {
  const snapshot = new Sqlite(file)
  try {
    const competitions = snapshot.prepare("SELECT 1 FROM sqlite_schema WHERE name = 'Tournament'").get()
    if (!competitions) throw new Error('This file holds no Marwen database')
    const found = snapshot.pragma('integrity_check', { simple: true })
    if (found !== 'ok') throw new Error(`This database is damaged: ${found}`)
  } finally {
    snapshot.close()
  }
}

import { closeSync, existsSync, fsyncSync, openSync, renameSync, rmSync, statSync } from 'node:fs'
import { copyFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import Sqlite from 'better-sqlite3'
import type { Database } from '../../core/db/database'
import { createQueue } from '../../core/db/drivers/connection'
import { createSqliteDatabase } from '../../core/db/drivers/sqlite'
import { openSqliteFile } from '../../core/db/drivers/sqlite-file'
import { codedError, isCoded } from '../../core/errors'
import { inThread } from '../../core/node/in-thread'
import { syncFolder } from '../../core/node/sync-folder'

/** A copy lets others work after each step. */
const PAGES_AT_ONCE = 25

/** How Windows refuses to replace a file that somebody reads, and for how many tenths of a second that may be. */
const HELD = ['EBUSY', 'EPERM']
const MOST_TRIES = 50

/** Where its copies lie, below the same folder. */
export const COPIES = 'marwen/backups'

/** Owns the desktop's database file, which opens on first use. Nothing else opens it. */
export function createDesktopDbService({ dataFolder }: { dataFolder: string }) {
  const dbPath = join(dataFolder, 'marwen.sqlite')
  /** The next database, while it is prepared. */
  const incoming = `${dbPath}.incoming`
  let isPreparing = false
  const queue = createQueue()
  let handle: Sqlite.Database | undefined

  function open() {
    if (!handle) {
      // What a crash left of a restore is as large as the database.
      if (!isPreparing) removeDatabase(incoming)
      // SQLite would begin a new one, as if nothing had ever stood there.
      const isEmptied = statSync(dbPath, { throwIfNoEntry: false })?.size === 0
      if (isEmptied && existsSync(join(dataFolder, COPIES))) throw codedError('SQLITE_CORRUPT', 'The file is empty')
      handle = openDesktopFile(dbPath)
    }
    return handle
  }
  function close() {
    handle?.close()
    handle = undefined
  }

  /** Windows replaces no file that a virus scanner reads, as it does for a moment with what has changed. */
  function takePlace(tries: number) {
    close()
    // What an unreadable file left behind would be written into the new one.
    removeRests(dbPath)
    try {
      renameSync(incoming, dbPath)
      return true
    } catch (error) {
      if (tries === MOST_TRIES || !HELD.some((code) => isCoded(error, code))) throw error
      return false
    }
  }

  /**
   * Copies what is committed, while others go on working. Only a copy over the connection that they write with goes on
   * where it was when they change something.
   */
  async function backupTo(destPath: string) {
    // The driver takes a file that somebody is writing to at the start for an empty one.
    while (!(await open().backup(destPath, { progress: () => PAGES_AT_ONCE })).totalPages) await pause(50)
    return { ok: true, destPath }
  }

  return {
    /** Serves the host's own services. */
    database: createSqliteDatabase(open, queue),

    /** Serves a window, until that is cut off: what it still has to write may then concern others. */
    databaseFor: (gone: AbortSignal): Database =>
      createSqliteDatabase(() => {
        if (isCoded(gone.reason, 'CUT_OFF')) throw gone.reason
        return open()
      }, queue),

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

    backupTo,

    /** Keeps the file as it is, for somebody who can read more of it than SQLite, with what that has left beside it. */
    async keepUnreadable(name: string) {
      for (const rest of ['', ...RESTS].filter((rest) => existsSync(dbPath + rest))) {
        await copyFile(dbPath + rest, join(dataFolder, name) + rest)
      }
    },

    /**
     * Puts a copy of the snapshot in the file's place, once it proved sound and the work under way has ended.
     * `beforehand` runs last, when nobody can write any more; if it fails, everything stays as it is.
     */
    async replaceDatabase(sourcePath: string, beforehand?: () => Promise<unknown>) {
      // SQLite would take what a crash left of another one into this file.
      removeDatabase(incoming)
      isPreparing = true
      try {
        await copyFile(sourcePath, incoming)
        const { error, integrity } = await inThread('inspectSnapshot', [incoming])
        if (error || integrity !== 'ok') throw new Error(`This database is damaged: ${error ?? integrity}`)
        prepareSnapshot(incoming)
        await queue.run(async () => {
          await beforehand?.()
          for (let tries = 1; !takePlace(tries); tries++) await pause(100)
          syncFolder(dataFolder)
          open()
        })
      } finally {
        isPreparing = false
        removeDatabase(incoming)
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

/** Brings a snapshot up to date, which becomes the database next. */
function prepareSnapshot(file: string) {
  const snapshot = new Sqlite(file)
  const competitions = snapshot.prepare("SELECT 1 FROM sqlite_schema WHERE name = 'Tournament'").get()
  snapshot.close()
  if (!competitions) throw new Error('This file holds no Marwen database')
  const next = openDesktopFile(file)
  // What waited for a web edition when the copy was made may have got there since.
  next.exec("UPDATE MwSyncJournal SET SentAt = CreatedAt WHERE COALESCE(SentAt, '') = ''")
  next.close()
  storeSafely(file)
}

/** What SQLite keeps beside a file while it works on it. */
const RESTS = ['-journal', '-wal', '-shm']

function removeRests(file: string) {
  for (const rest of RESTS) rmSync(file + rest, { force: true })
}

function removeDatabase(file: string) {
  removeRests(file)
  rmSync(file, { force: true })
}

import { createHash } from 'node:crypto'
import { closeSync, mkdirSync, openSync } from 'node:fs'
import { dirname } from 'node:path'
import Sqlite from 'better-sqlite3'

/** Who is signed in with a browser, under the names that Ianseo's own pages read. */
export interface SessionEntries {
  AUTH_User: string
  /** The account's stored hash at sign-in: the session ends when the password changes. */
  AUTH_Pwd: string
  AUTH_ENABLE: 1
  AUTH_ROOT: 0 | 1
  /** The installation that the account belongs to. */
  tenant: string
}

export interface SessionStore {
  read(id: string): Promise<SessionEntries | undefined>
  write(id: string, entries: SessionEntries): Promise<void>
  remove(id: string): Promise<void>
}

const HOUR = 3_600_000
const IDLE = 7 * 24 * HOUR

/** Sessions in a file of the server's own, which outlasts a restart and serves all of its processes. */
export function openSessions(file: string): SessionStore & { close(): void } {
  mkdirSync(dirname(file), { recursive: true })
  // It holds password hashes, which only the server may read.
  closeSync(openSync(file, 'a', 0o600))
  const handle = new Sqlite(file)
  handle.pragma('journal_mode = WAL')
  handle.exec(
    'CREATE TABLE IF NOT EXISTS Sessions (Id TEXT PRIMARY KEY, Entries TEXT NOT NULL, UsedAt INTEGER NOT NULL)',
  )
  const keyOf = (id: string) => createHash('sha256').update(id).digest('hex')

  return {
    async read(id) {
      const row = handle.prepare('SELECT Entries, UsedAt FROM Sessions WHERE Id = ?').get(keyOf(id)) as
        | { Entries: string; UsedAt: number }
        | undefined
      const now = Date.now()
      if (!row || row.UsedAt < now - IDLE) return
      if (row.UsedAt < now - HOUR) handle.prepare('UPDATE Sessions SET UsedAt = ? WHERE Id = ?').run(now, keyOf(id))
      return JSON.parse(row.Entries)
    },
    async write(id, entries) {
      const now = Date.now()
      handle.prepare('DELETE FROM Sessions WHERE UsedAt < ?').run(now - IDLE)
      handle.prepare('REPLACE INTO Sessions VALUES (?, ?, ?)').run(keyOf(id), JSON.stringify(entries), now)
    },
    async remove(id) {
      handle.prepare('DELETE FROM Sessions WHERE Id = ?').run(keyOf(id))
    },
    close: () => handle.close(),
  }
}

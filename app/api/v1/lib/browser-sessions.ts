import { createHash, randomBytes } from 'node:crypto'
import { closeSync, mkdirSync, openSync } from 'node:fs'
import { dirname } from 'node:path'
import Sqlite from 'better-sqlite3'
import type { FastifyReply, FastifyRequest } from 'fastify'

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

export interface BrowserSessions {
  read(id: string): Promise<SessionEntries | undefined>
  write(id: string, entries: SessionEntries): Promise<void>
  remove(id: string): Promise<void>
}

const HOUR = 3_600_000
const IDLE = 7 * 24 * HOUR

/** Sessions in a file of the server's own, which outlasts a restart and serves all of its processes. */
export function openBrowserSessions(file: string): BrowserSessions & { close(): void } {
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

export interface BrowserSession {
  read(): Promise<SessionEntries | undefined>
  /** Signs in under a new id: one that somebody planted or saw before is worth nothing. */
  start(entries: SessionEntries): Promise<void>
  /** Replaces what the running session holds. */
  update(entries: SessionEntries): Promise<void>
  end(): Promise<void>
}

const COOKIE = 'marwen_session'

/** The session that a browser's cookie names. */
export function createBrowserSession(store: BrowserSessions, raw: FastifyRequest, reply: FastifyReply): BrowserSession {
  const options = { path: '/', httpOnly: true, sameSite: 'lax', secure: raw.protocol === 'https' } as const
  let id = raw.cookies[COOKIE]

  async function end() {
    if (!id) return
    await store.remove(id)
    id = undefined
    reply.clearCookie(COOKIE, options)
  }

  return {
    read: async () => (id ? store.read(id) : undefined),
    async start(entries) {
      await end()
      id = randomBytes(32).toString('base64url')
      await store.write(id, entries)
      reply.setCookie(COOKIE, id, options)
    },
    async update(entries) {
      if (id) await store.write(id, entries)
    },
    end,
  }
}

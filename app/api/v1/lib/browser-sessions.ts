import { createHash, randomBytes } from 'node:crypto'
import { closeSync, mkdirSync, openSync, renameSync, rmSync } from 'node:fs'
import { dirname } from 'node:path'
import Sqlite from 'better-sqlite3'
import type { FastifyReply, FastifyRequest } from 'fastify'
import { isUnreadable } from '../../../core/db/drivers/sqlite-file'
import { codedError, messageOf } from '../../../core/errors'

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
  /** The name of the cookie without https. Browsers send those of one machine to every server on it. */
  cookie: string
  /** Names that it had before. Whoever signed in then still is. */
  formerCookies: readonly string[]
  read(id: string): Promise<SessionEntries | undefined>
  write(id: string, entries: SessionEntries): Promise<void>
  remove(id: string): Promise<void>
}

const HOUR = 3_600_000
const IDLE = 7 * 24 * HOUR

/** The whole name, before each installation had its own. */
const COOKIE = 'marwen_session'

/** The usual journal, unlike the one that lets people read and write at once, opens on a full disk too. */
function openFile(file: string): Sqlite.Database {
  // It holds password hashes, which only the server may read.
  closeSync(openSync(file, 'a', 0o600))
  const handle = new Sqlite(file)
  try {
    handle.exec(
      'CREATE TABLE IF NOT EXISTS Sessions (Id TEXT PRIMARY KEY, Entries TEXT NOT NULL, UsedAt INTEGER NOT NULL)',
    )
    const found = handle.pragma('quick_check', { simple: true })
    if (found !== 'ok') throw codedError('SQLITE_CORRUPT', String(found))
    return handle
  } catch (error) {
    handle.close()
    throw error
  }
}

/** Opens the file. A damaged one is put aside: nothing is lost but that people sign in again. */
function openSound(file: string): Sqlite.Database {
  try {
    return openFile(file)
  } catch (error) {
    if (!isUnreadable(error)) throw error
    console.error(`${file} is damaged (${messageOf(error)}) and was put aside. Everybody has to sign in again.`)
    rmSync(`${file}-journal`, { force: true })
    renameSync(file, `${file}.damaged`)
    return openFile(file)
  }
}

/**
 * Sessions in a file that outlasts a restart and serves all processes of a server. Another server may use the same file,
 * with a configuration of its own.
 */
export function openBrowserSessions(file: string, configFile = ''): BrowserSessions & { close(): void } {
  mkdirSync(dirname(file), { recursive: true })
  const handle = openSound(file)
  const keyOf = (text: string) => createHash('sha256').update(text).digest('hex')
  const cookieOf = (server: string) => `${COOKIE}_${keyOf(server).slice(0, 8)}`

  /** Reading goes on without it where the disk is full. */
  function renew(id: string, now: number) {
    try {
      handle.prepare('UPDATE Sessions SET UsedAt = ? WHERE Id = ?').run(now, keyOf(id))
    } catch {}
  }

  return {
    cookie: cookieOf(`${file}\n${configFile}`),
    formerCookies: [cookieOf(file), COOKIE],
    async read(id) {
      const row = handle.prepare('SELECT Entries, UsedAt FROM Sessions WHERE Id = ?').get(keyOf(id)) as
        | { Entries: string; UsedAt: number }
        | undefined
      const now = Date.now()
      if (!row || row.UsedAt < now - IDLE) return
      if (row.UsedAt < now - HOUR) renew(id, now)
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
  /** Lets the browser keep it when it is closed, for as long as a session may be idle. */
  keep(): void
  end(): Promise<void>
}

/** The session that a browser's cookie names. */
export function createBrowserSession(store: BrowserSessions, raw: FastifyRequest, reply: FastifyReply): BrowserSession {
  const secure = raw.protocol === 'https'
  const options = { path: '/', httpOnly: true, sameSite: 'lax', secure } as const
  // Browsers let no page without https replace a cookie that came by https.
  const cookie = secure ? `${store.cookie}_https` : store.cookie
  const former = store.formerCookies.filter((name) => raw.cookies[name])
  let id = [cookie, ...former].map((name) => raw.cookies[name]).find(Boolean)

  async function end() {
    if (!id) return
    const ended = id
    id = undefined
    // This browser forgets it even where the disk is full.
    for (const name of [cookie, ...former]) reply.clearCookie(name, options)
    await store.remove(ended)
  }

  return {
    read: async () => (id ? store.read(id) : undefined),
    async start(entries) {
      await end()
      id = randomBytes(32).toString('base64url')
      await store.write(id, entries)
      reply.setCookie(cookie, id, options)
    },
    async update(entries) {
      if (id) await store.write(id, entries)
    },
    keep() {
      if (id) reply.setCookie(cookie, id, { ...options, maxAge: IDLE / 1000 })
    },
    end,
  }
}

import { randomBytes } from 'node:crypto'
import type { FastifyReply, FastifyRequest } from 'fastify'
import type { SessionEntries, SessionStore } from './sessions'

export interface Session {
  read(): Promise<SessionEntries | undefined>
  /** Signs in under a new id: one that somebody planted or saw before is worth nothing. */
  start(entries: SessionEntries): Promise<void>
  /** Replaces what the running session holds. */
  update(entries: SessionEntries): Promise<void>
  end(): Promise<void>
}

const COOKIE = 'marwen_session'

/** The session that a browser's cookie names. */
export function createBrowserSession(store: SessionStore, raw: FastifyRequest, reply: FastifyReply): Session {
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

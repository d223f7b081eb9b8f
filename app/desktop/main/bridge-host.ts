import type { IncomingMessage } from 'node:http'
import type { WebSocket } from 'ws'
import { codedError, isCoded, messageOf } from '../../core/errors'
import type { DesktopApi } from '../../core/platform/desktop-api'
import { type Call, MOST_BYTES, pack, START_ANEW, unpack } from './messages'

type Methods = Record<string, (...args: unknown[]) => Promise<unknown>>

/** Makes a group's methods for one page; `gone` aborts when that page leaves. */
type CreateGroup<Group> = (gone: AbortSignal) => Group

/** The host's end of the bridge: each group registered here is a group of the page's `desktopAPI`. */
export function createBridgeHost() {
  const groups = new Map<string, CreateGroup<Methods>>()
  const pages = new Map<AbortController, WebSocket>()
  let noteUse = () => {}
  const used = new Promise<void>((resolve) => {
    noteUse = resolve
  })
  /** How often pages were cut off. One that was asleep then connects with an older number. */
  let generation = 0

  const methodsFor = (gone: AbortSignal) =>
    Object.fromEntries([...groups].map(([name, create]) => [name, create(gone)]))

  return {
    mostBytes: MOST_BYTES,
    /** Settles once a page has got an answer. */
    used,

    register<Name extends keyof DesktopApi>(name: Name, create: CreateGroup<DesktopApi[Name]>) {
      groups.set(name, create as unknown as CreateGroup<Methods>)
    },

    /** The names of the methods in each group. */
    describe: () =>
      Object.fromEntries(
        Object.entries(methodsFor(AbortSignal.abort())).map(([group, methods]) => [group, Object.keys(methods)]),
      ),

    generation: () => generation,

    /** Whether somebody has the page open. */
    hasPages: () => pages.size > 0,

    /** Makes every page but one start anew. What they have sent and what is not carried out yet never is. */
    cutOffOthers(kept: AbortSignal) {
      generation++
      for (const [gone, socket] of pages) {
        if (gone.signal === kept) continue
        gone.abort(codedError('CUT_OFF', 'This page has to start anew'))
        socket.close(START_ANEW)
      }
    },

    /** Answers a page's calls: each is taken up as it arrives, and none waits for the answer of another. */
    connect(socket: WebSocket, { url = '' }: Pick<IncomingMessage, 'url'>) {
      // A message that is too long, or cannot be read, ends this connection alone; its page opens another.
      socket.on('error', () => {})
      const known = new URLSearchParams(url.split('?')[1]).get('generation')
      if (known !== null && Number(known) !== generation) return socket.close(START_ANEW)
      const gone = new AbortController()
      pages.set(gone, socket)
      const channels = new Map(
        Object.entries(methodsFor(gone.signal)).flatMap(([group, methods]) =>
          Object.entries(methods).map(([name, method]) => [`${group}:${name}`, method]),
        ),
      )
      async function answer(data: Uint8Array) {
        const [id, channel, ...args] = unpack<Call>(data)
        try {
          const method = channels.get(channel)
          if (!method) throw new Error(`The desktop host has no channel ${channel}`)
          socket.send(pack([id, await method(...args)]))
          noteUse()
        } catch (error) {
          socket.send(pack([id, null, messageOf(error), isCoded(error) ? error.code : '']))
        }
      }
      socket.on('close', () => {
        pages.delete(gone)
        gone.abort()
      })
      socket.on('message', (data: Uint8Array) => answer(data).catch(() => socket.terminate()))
    },
  }
}
export type BridgeHost = ReturnType<typeof createBridgeHost>

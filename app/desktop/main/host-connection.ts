import { codedError } from '../../core/errors'
import type { DesktopApi } from '../../core/platform/desktop-api'
import { type Answer, pack, unpack } from './messages'

interface OpenCall {
  /** Present until the call is sent. */
  message?: Uint8Array<ArrayBuffer>
  resolve(result: unknown): void
  reject(error: Error): void
}

const RETRY_MILLISECONDS = 250
/** Told by the clock: browsers make whoever connects in vain wait longer each time. */
const PATIENCE_MILLISECONDS = 15_000

const answerLost = () => codedError('ANSWER_LOST', 'errors.answerLost')
const hostGone = () => codedError('HOST_GONE', 'errors.hostGone')

/** The page's end of the bridge: an object with the groups and methods that the host offers. */
export function connectToHost(groups: Record<string, string[]>, openSocket: () => WebSocket) {
  const call = createHostConnection(openSocket)
  const methodsOf = (group: string, names: string[]) =>
    Object.fromEntries(names.map((name) => [name, (...args: unknown[]) => call(`${group}:${name}`, args)]))
  return Object.fromEntries(
    Object.entries(groups).map(([group, names]) => [group, methodsOf(group, names)]),
  ) as unknown as DesktopApi
}

/**
 * Sends calls and hands back their answers. A connection that breaks, as when a laptop sleeps, is made anew. No call
 * is sent twice: one whose answer was lost fails, since the host may have carried it out.
 */
function createHostConnection(openSocket: () => WebSocket) {
  const calls = new Map<number, OpenCall>()
  let lastId = 0
  let lostAt: number | undefined
  let socket = connect()

  function connect() {
    const opening = openSocket()
    opening.binaryType = 'arraybuffer'
    opening.onopen = () => {
      lostAt = undefined
      calls.forEach(send)
    }
    opening.onmessage = ({ data }) => settle(unpack<Answer>(data))
    opening.onclose = () => {
      lostAt ??= performance.now()
      const isGone = performance.now() - lostAt > PATIENCE_MILLISECONDS
      for (const [id, { message, reject }] of calls) {
        if (message && !isGone) continue
        calls.delete(id)
        reject(message ? hostGone() : answerLost())
      }
      setTimeout(() => {
        socket = connect()
      }, RETRY_MILLISECONDS)
    }
    return opening
  }

  function send(call: OpenCall) {
    if (!call.message || socket.readyState !== socket.OPEN) return
    socket.send(call.message)
    call.message = undefined
  }

  function settle([id, result, error, code]: Answer) {
    const call = calls.get(id)
    calls.delete(id)
    if (error === undefined) call?.resolve(result)
    else call?.reject(code ? codedError(code, error) : new Error(error))
  }

  return (channel: string, args: unknown[]) =>
    new Promise<unknown>((resolve, reject) => {
      const id = ++lastId
      const call = { message: pack([id, channel, ...args]), resolve, reject }
      calls.set(id, call)
      send(call)
    })
}

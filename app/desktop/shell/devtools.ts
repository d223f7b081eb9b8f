import { EventEmitter } from 'node:events'
import type { Readable, Writable } from 'node:stream'

interface Message {
  id?: number
  method?: string
  params?: unknown
  result?: unknown
}

/** Talks to a browser over the two pipes that it was started with. */
export function connectDevtools(input: Writable, output: Readable) {
  const answers = new Map<number, (result: unknown) => void>()
  const events = new EventEmitter()
  let lastId = 0
  let rest = ''

  output.setEncoding('utf8').on('data', (text: string) => {
    const messages = (rest + text).split('\0')
    rest = messages.pop()!
    for (const message of messages) {
      const { id, method, params, result } = JSON.parse(message) as Message
      if (method) events.emit(method, params)
      if (id) {
        answers.get(id)?.(result)
        answers.delete(id)
      }
    }
  })
  // Commands to a browser that has just ended go nowhere.
  input.on('error', () => {})

  return {
    events,
    /** Answers nothing where the browser refuses. */
    send<Result>(method: string, params: object = {}, sessionId?: string) {
      const id = ++lastId
      input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
      return new Promise<Result>((resolve) => answers.set(id, resolve as (result: unknown) => void))
    },
  }
}

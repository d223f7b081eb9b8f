import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import { Answer } from './answers'
import type { ApiRequest } from './request'

/** Makes an answer ready to be sent many times. */
async function packed(answer: Answer, isZipped: boolean): Promise<Answer> {
  const { body, status, headers } = answer
  if (typeof body !== 'string') return answer
  if (!isZipped) return new Answer(Buffer.from(body), status, headers)
  return new Answer(await promisify(gzip)(body), status, { ...headers, 'Content-Encoding': 'gzip' })
}

/**
 * Lets those who ask for the same at once share what is read. Nobody gets what was read before he asked: whoever comes
 * while a reading is under way waits for the next one, with all who come meanwhile.
 */
export function createSharedReadings() {
  const underWay = new Map<string, { reading: Promise<Answer>; next?: Promise<Answer> }>()

  function share(key: string, read: () => Promise<Answer>): Promise<Answer> {
    const current = underWay.get(key)
    if (current) {
      current.next ??= current.reading.catch(() => {}).then(() => share(key, read))
      return current.next
    }
    const reading = read().finally(() => underWay.delete(key))
    underWay.set(key, { reading })
    return reading
  }

  return (
    { tenant, isOffline, operation, headers }: ApiRequest,
    args: readonly unknown[],
    read: () => Promise<Answer>,
  ): Promise<Answer> => {
    const isZipped = /\bgzip\b/.test(String(headers['accept-encoding']))
    const key = JSON.stringify([tenant, isOffline, operation.path, args, isZipped])
    return share(key, async () => packed(await read(), isZipped))
  }
}

import { decode, encode } from '@msgpack/msgpack'
import { codedError } from '../../core/errors'

/** The channel is the group and the method that the page calls, as in `db:query`. */
export type Call = [id: number, channel: string, ...args: unknown[]]
export type Answer = [id: number, result: unknown] | [id: number, result: null, error: string]

/** The code with which the host closes the connection of a page whose ids may mean others now. */
export const START_ANEW = 4001

// Whole numbers stay numbers; only a bigint travels, and comes back, as one.
const OPTIONS = { useBigInt64: true }

/** An import with the photos of all archers passes in one message. */
export const MOST_BYTES = 512 * 1024 * 1024

/** What would break the connection instead is refused here. */
export function pack(message: Call | Answer) {
  // An encoder that is kept would keep the room of its longest message, too.
  const data = encode(message, OPTIONS)
  if (data.length > MOST_BYTES) throw codedError('TOO_LARGE', 'errors.TOO_LARGE')
  return data
}
export const unpack = <Message extends Call | Answer>(data: Uint8Array | ArrayBuffer) =>
  decode(data, OPTIONS) as Message

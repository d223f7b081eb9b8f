import { Decoder, Encoder } from '@msgpack/msgpack'

/** The channel is the group and the method that the page calls, as in `db:query`. */
export type Call = [id: number, channel: string, ...args: unknown[]]
export type Answer = [id: number, result: unknown] | [id: number, result: null, error: string]

/** The code with which the host closes the connection of a page whose ids may mean others now. */
export const START_ANEW = 4001

// Whole numbers stay numbers; only a bigint travels, and comes back, as one.
const encoder = new Encoder({ useBigInt64: true })
const decoder = new Decoder({ useBigInt64: true })

export const pack = (message: Call | Answer) => encoder.encode(message)
export const unpack = <Message extends Call | Answer>(data: Uint8Array | ArrayBuffer) => decoder.decode(data) as Message

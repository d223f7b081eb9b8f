import { decode, ExtensionCodec, encode } from '@msgpack/msgpack'
import { codedError } from '../../core/errors'
import type { Fields } from '../../core/records'

/** The channel is the group and the method that the page calls, as in `db:query`. */
export type Call = [id: number, channel: string, ...args: unknown[]]
export type Answer = [id: number, result: unknown] | [id: number, result: null, error: string, code: string]

/** The code with which the host closes the connection of a page whose ids may mean others now. */
export const START_ANEW = 4001

const tables = new WeakSet<object>()
/** Fewer rows travel faster as they are. */
const LEAST_ROWS = 10

/** Has the rows of a query travel with their names once: the page takes ten times as long to read them in each row. */
export function asTable<Row>(rows: Row[]): Row[] {
  if (rows.length >= LEAST_ROWS) tables.add(rows)
  return rows
}

// Whole numbers stay numbers; only a bigint travels, and comes back, as one. A member that is undefined stays left out: as
// null, it would take a stored value back.
const VALUES = { useBigInt64: true, ignoreUndefined: true }

const extensionCodec = new ExtensionCodec()
extensionCodec.register({
  type: 0,
  encode(value) {
    if (!tables.has(value as object)) return null
    const rows = value as readonly Fields[]
    const names = Object.keys(rows[0] ?? {})
    return encode([names, ...rows.map((row) => names.map((name) => row[name]))], VALUES)
  },
  decode(data) {
    const [names = [], ...rows] = decode(data, VALUES) as [string[], ...unknown[][]]
    const empty: Record<string, unknown> = Object.fromEntries(names.map((name) => [name, null]))
    return rows.map((values) => {
      const row = { ...empty }
      for (const [index, name] of names.entries()) row[name] = values[index]
      return row
    })
  },
})
const OPTIONS = { ...VALUES, extensionCodec }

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

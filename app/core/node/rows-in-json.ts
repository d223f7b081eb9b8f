import { isRecord } from '../records'

// Web editions and the computers that are linked to them send each other rows as JSON, which has no form for bytes.

const BYTES = '$bytes'

/** For `JSON.stringify`: bytes as a record of their base64 text. A buffer comes as the list that it makes of itself. */
export function withBytes(this: unknown, name: string, value: unknown): unknown {
  const own = (this as Record<string, unknown>)[name]
  return own instanceof Uint8Array ? { [BYTES]: Buffer.from(own).toString('base64') } : value
}

/** For `JSON.parse`: the same back. */
export function readBytes(_name: string, value: unknown): unknown {
  if (!isRecord(value) || typeof value[BYTES] !== 'string' || Object.keys(value).length > 1) return value
  return new Uint8Array(Buffer.from(value[BYTES], 'base64'))
}

import { gunzipSync, inflateRawSync, inflateSync } from 'node:zlib'
import type { RowValues } from '../db/statements'
import { licenceRows } from '../engine/lookup/licence-list'
import { inThread } from './in-thread'

/** Several times the largest federation's list. A small file could inflate to any size. */
const MOST_BYTES = 400 * 1024 * 1024
const MOST_MEGABYTES = 1500

const FORMS = [
  (bytes: Uint8Array) => bytes,
  ...[inflateSync, gunzipSync, inflateRawSync].map(
    (inflate) => (bytes: Uint8Array) => inflate(bytes, { maxOutputLength: MOST_BYTES }),
  ),
]

/** Reads a federation's list of licensed archers, compressed in any way or not at all. */
export function readLicenceFile(bytes: Uint8Array, iocCode: string): RowValues[] {
  for (const plain of FORMS) {
    const list = listIn(bytes, plain)
    if (list) return licenceRows(list, iocCode)
  }
  throw new Error('Unable to decode the provided FFTA file.')
}

function listIn(bytes: Uint8Array, plain: (typeof FORMS)[number]): unknown[] | undefined {
  try {
    const content: unknown = JSON.parse(new TextDecoder().decode(plain(bytes)))
    return Array.isArray(content) ? content : undefined
  } catch {
    return undefined
  }
}

/** The same in a thread of its own, where a hostile file can use up no more than its share of memory. */
export const openLicenceFile = (bytes: Uint8Array, iocCode: string) =>
  inThread('readLicenceFile', [bytes, iocCode], { megabytes: MOST_MEGABYTES })

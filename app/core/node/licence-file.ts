import { gunzipSync, inflateRawSync, inflateSync } from 'node:zlib'
import type { Database } from '../db/database'
import { insertRows } from '../db/statements'
import { wordsOf } from '../engine/lookup/archer-search'
import { type ListRules, licenceRows, listIn } from '../engine/lookup/licence-list'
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

interface Reading {
  iocCode: string
  rules: ListRules
  /** Of the database that gets the archers. */
  dialect: Database['dialect']
}

/** Both databases write this many rows a statement quickly, and others get their turn in between. */
const ROWS_AT_ONCE = 500

export interface LicenceFile {
  /** The statements that write it, their values as JSON: a thread hands over a text far quicker than what is in it. */
  inserts: { sql: string; values: string }[]
  total: number
  /** How many archers lacked a licence or a name. */
  skipped: number
}

/** Reads a federation's list of licensed archers, compressed in any way or not at all. */
export function readLicenceFile(bytes: Uint8Array, { iocCode, rules, dialect }: Reading): LicenceFile {
  for (const plain of FORMS) {
    const list = listIn(contentOf(bytes, plain), rules)
    if (!list) continue
    const { rows, skipped } = licenceRows(list, iocCode, rules)
    if (dialect === 'sqlite') for (const row of rows) row.LueWords = wordsOf(row)
    const inserts = Array.from({ length: Math.ceil(rows.length / ROWS_AT_ONCE) }, (_, part) =>
      insertRows('LookUpEntries', rows.slice(part * ROWS_AT_ONCE, (part + 1) * ROWS_AT_ONCE)),
    )
    return {
      inserts: inserts.flat().map(({ sql, params }) => ({ sql, values: JSON.stringify(params) })),
      total: rows.length,
      skipped,
    }
  }
  throw new Error(rules.refusals.noList)
}

function contentOf(bytes: Uint8Array, plain: (typeof FORMS)[number]): unknown {
  try {
    return JSON.parse(new TextDecoder().decode(plain(bytes)))
  } catch {
    return undefined
  }
}

/** The same in a thread of its own, where a hostile file can use up no more than its share of memory. */
export const openLicenceFile = (bytes: Uint8Array, reading: Reading) =>
  inThread('readLicenceFile', [bytes, reading], { megabytes: MOST_MEGABYTES })

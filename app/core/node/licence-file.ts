import { gunzipSync, inflateRawSync, inflateSync } from 'node:zlib'
import type { Database } from '../db/database'
import { insertRows, type RowValues } from '../db/statements'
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

/** Others get their turn after so many rows. */
const ROWS_AT_ONCE = 500

/** A statement, and as JSON the values of each time that it runs: a thread hands over one text far quicker than many. */
interface Insert {
  sql: string
  runs: string
}

export interface LicenceFile {
  inserts: Insert[]
  total: number
  /** How many archers lacked a licence or a name. */
  skipped: number
}

/** SQLite writes rows one by one fastest, and MariaDB together. All have the same columns. */
function insertOf(rows: readonly RowValues[], dialect: Database['dialect']): Insert {
  const [{ sql = '', params } = {}] = insertRows('LookUpEntries', dialect === 'sqlite' ? rows.slice(0, 1) : rows)
  return { sql, runs: JSON.stringify(dialect === 'sqlite' ? rows.map(Object.values) : [params]) }
}

/** Reads a federation's list of licensed archers, compressed in any way or not at all. */
export function readLicenceFile(bytes: Uint8Array, { iocCode, rules, dialect }: Reading): LicenceFile {
  for (const plain of FORMS) {
    const list = listIn(contentOf(bytes, plain), rules)
    if (!list) continue
    const { rows, skipped } = licenceRows(list, iocCode, rules)
    if (dialect === 'sqlite') for (const row of rows) row.LueWords = wordsOf(row)
    const inserts = Array.from({ length: Math.ceil(rows.length / ROWS_AT_ONCE) }, (_, part) =>
      insertOf(rows.slice(part * ROWS_AT_ONCE, (part + 1) * ROWS_AT_ONCE), dialect),
    )
    return { inserts, total: rows.length, skipped }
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

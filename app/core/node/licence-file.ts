import { gunzipSync, inflateRawSync, inflateSync } from 'node:zlib'
import type { Database } from '../db/database'
import { insertRows, type RowValues } from '../db/statements'
import { wordsOf } from '../engine/archers/archer-search'
import { type ListRules, licenceRows, listIn } from '../engine/archers/licence-list'
import { partsInThread } from './in-thread'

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
  /** How many archers they are. */
  count: number
}

interface Found {
  total: number
  /** How many archers lacked a licence or a name. */
  skipped: number
}

/** SQLite writes rows one by one fastest, and MariaDB together. All have the same columns. */
function insertOf(rows: readonly RowValues[], dialect: Database['dialect']): Insert {
  const [{ sql = '', params } = {}] = insertRows('LookUpEntries', dialect === 'sqlite' ? rows.slice(0, 1) : rows)
  return { sql, runs: JSON.stringify(dialect === 'sqlite' ? rows.map(Object.values) : [params]), count: rows.length }
}

/**
 * Reads a federation's list of licensed archers, compressed in any way or not at all: first how many it has, then what
 * writes them.
 */
export function* readLicenceFile(bytes: Uint8Array, { iocCode, rules, dialect }: Reading): Generator<Found | Insert> {
  for (const plain of FORMS) {
    const list = listIn(contentOf(bytes, plain), rules)
    if (!list) continue
    const { rows, skipped } = licenceRows(list, iocCode, rules)
    yield { total: rows.length, skipped }
    for (let start = 0; start < rows.length; start += ROWS_AT_ONCE) {
      const part = rows.slice(start, start + ROWS_AT_ONCE)
      if (dialect === 'sqlite') for (const row of part) row.LueWords = wordsOf(row)
      yield insertOf(part, dialect)
    }
    return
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

/** Reads a licence list in a thread of its own, where a hostile file can use up no more than its share of memory. */
export async function openLicenceFile(bytes: Uint8Array, reading: Reading) {
  const parts = partsInThread('readLicenceFile', [bytes, reading], { megabytes: MOST_MEGABYTES })
  const { value } = await parts.next()
  return { ...(value as Found), inserts: parts as AsyncIterable<Insert> }
}

import type { Database } from '../../db/database'
import { folded } from '../../db/folded'
import { noneWhereMissing } from '../../db/missing'
import type { LookUpEntriesRow } from '../../db/schema'
import { placeholders } from '../../db/statements'

const MOST_ASKED = 10_000

/** The rows of the licence base for these codes, an archer's main licence first. */
export async function readLicenceRows(db: Database, codes: readonly string[]): Promise<LookUpEntriesRow[]> {
  // SQLite finds them as they are written alone.
  const wanted = [...new Set(codes.flatMap((code) => [code, folded(code)]))].filter(Boolean)
  const rows: LookUpEntriesRow[] = []
  for (let start = 0; start < wanted.length; start += MOST_ASKED) {
    const asked = wanted.slice(start, start + MOST_ASKED)
    const sql = `SELECT * FROM LookUpEntries WHERE LueCode IN (${placeholders(asked)})
      ORDER BY LueDefault DESC, LueClass, LueDivision`
    for (const row of await db.query<LookUpEntriesRow>(sql, asked).catch(noneWhereMissing)) rows.push(row)
  }
  return rows
}

/** The main licence of each archer, by his code as `folded` gives it. */
export async function readLicences(db: Database, codes: readonly string[]): Promise<Map<string, LookUpEntriesRow>> {
  const rows = await readLicenceRows(db, codes)
  return new Map(rows.reverse().map((row) => [folded(row.LueCode), row]))
}

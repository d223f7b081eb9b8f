import type { Database, Statement } from '../../db/database'
import { lastProvisionalId } from '../../db/ids'
import { insertRows, placeholders } from '../../db/statements'
import { provisionalIn } from './provisional-ids'

/** The web's ids of those among the provisional ids in a value that have one, and the ids that have none yet. */
export async function pairsFor(
  db: Database,
  value: unknown,
): Promise<{ pairs: Map<number, number>; unknown: number[] }> {
  const named = provisionalIn(value)
  if (!named.length) return { pairs: new Map(), unknown: [] }
  const rows = await db.query<{ Provisional: number; WebId: number }>(
    `SELECT * FROM MwSyncPair WHERE Provisional IN (${placeholders(named)})`,
    named,
  )
  const pairs = new Map(rows.map(({ Provisional, WebId }) => [Provisional, WebId]))
  const last = await lastProvisionalId(db)
  return { pairs, unknown: named.filter((id) => id <= last && !pairs.has(id)) }
}

/** Keeps who has got which id from the web. */
export const pairing = (pairs: ReadonlyMap<number, number>): Statement[] =>
  insertRows(
    'MwSyncPair',
    [...pairs].map(([Provisional, WebId]) => ({ Provisional, WebId })),
  ).map(({ sql, params }) => ({ sql: sql.replace('INSERT', 'INSERT OR REPLACE'), params }))

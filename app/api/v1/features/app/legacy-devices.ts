/*
 * Reads two older tables and recasts their rows as today's records, each under its parameter name.
 * It only reads; storing the result is up to the caller.
 */
import type { Database } from '../../../../core/db/database'
import { isMissingTableOrColumn } from '../../../../core/db/missing'
import type { PairingRecord, TokenRecord } from './device-records.store'

type Entries<Item> = [parameter: string, record: Item][]

/** The rows of a table that only earlier versions made. */
async function readTable(db: Database, sql: string): Promise<Record<string, string>[]> {
  try {
    return await db.query(sql)
  } catch (error) {
    // A missing table or column means that there is nothing to take over. Other errors go on, so
    // that a failing database does not pass for one without devices.
    if (isMissingTableOrColumn(error)) return []
    throw error
  }
}

/** Paired devices and open pairing codes as earlier versions kept them. */
export async function readLegacyDevices(db: Database): Promise<Entries<TokenRecord | PairingRecord>> {
  // Both queries leave out what is revoked or used, so the records below can set `revokedAt` and
  // `usedAt` to null. Expired codes still come along, with their `expiresAt`.
  const tokens = await readTable(db, 'SELECT * FROM MwAppTokens WHERE TokRevokedAt IS NULL')
  const pairings = await readTable(db, 'SELECT * FROM MwAppPairings WHERE PairUsedAt IS NULL')
  return [
    ...tokens.map((row): [string, TokenRecord] => [
      `tok.${row.TokId!.slice(0, 16)}`,
      {
        hash: row.TokHash!,
        user: row.TokUser!,
        label: row.TokLabel!,
        createdAt: row.TokCreatedAt!,
        lastUsedAt: row.TokLastUsedAt ?? row.TokCreatedAt!,
        revokedAt: null,
      },
    ]),
    ...pairings.map((row): [string, PairingRecord] => [
      `pair.${row.PairHash!.slice(0, 24)}`,
      { hash: row.PairHash!, user: row.PairUser!, by: row.PairCreatedBy!, expiresAt: row.PairExpiresAt!, usedAt: null },
    ]),
  ]
}

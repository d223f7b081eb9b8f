/*
 * Reads two older tables and reshapes their rows into pairs of a parameter name and a record,
 * without writing anything. Revoked tokens and used codes are left out by the SQL conditions,
 * which is why the records can carry a fixed null for `revokedAt` and `usedAt`.
 */
import type { Database } from '../../../../core/db/database'
import { noneWhereMissing } from '../../../../core/db/missing'
import type { PairingRecord, TokenRecord } from './device-records'

type Entries<Item> = [parameter: string, record: Item][]

/** Paired devices and open pairing codes as earlier versions kept them. */
export async function readLegacyDevices(db: Database): Promise<Entries<TokenRecord | PairingRecord>> {
  // `rows` goes into the SQL as it stands, table and condition together, so it must stay fixed
  // text.
  const read = (rows: string) => db.query<Record<string, string>>(`SELECT * FROM ${rows}`).catch(noneWhereMissing)
  const tokens = await read('MwAppTokens WHERE TokRevokedAt IS NULL')
  const pairings = await read('MwAppPairings WHERE PairUsedAt IS NULL')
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

import type { Database, Statement } from '../../db/database'
import type { ExtraDataRow } from '../../db/schema'
import { deleteRows, upsertRow } from '../../db/statements'

/** Where facts stand that an entry has no column for. The other column may hold another fact, such as an address. */
const FACTS = {
  email: { EdType: 'E', column: 'EdEmail', other: 'EdExtra', length: 100 },
  localBib: { EdType: 'Z', column: 'EdExtra', other: 'EdEmail', length: 200 },
} as const
export type ExtraFact = keyof typeof FACTS
export const EXTRA_FACTS = Object.keys(FACTS) as ExtraFact[]

export const readExtras = (db: Database, entryId: number) =>
  db.query<ExtraDataRow>("SELECT * FROM ExtraData WHERE EdId = ? AND EdEvent = ''", [entryId])

export const extraIn = (extras: readonly ExtraDataRow[], fact: ExtraFact) =>
  extras.find(({ EdType }) => EdType === FACTS[fact].EdType)?.[FACTS[fact].column].trim() ?? ''

/** Writes one fact, and leaves the other one of its row as it is. A row that says nothing any more goes. */
export function extraStatement(
  { dialect }: Database,
  entryId: number,
  extras: readonly ExtraDataRow[],
  fact: ExtraFact,
  given: string,
): Statement {
  const { EdType, column, other, length } = FACTS[fact]
  const key = { EdId: entryId, EdType, EdEvent: '' }
  const text = given.trim().slice(0, length)
  const rest = extras.find((row) => row.EdType === EdType)?.[other] ?? ''
  if (!text && !rest.trim()) return deleteRows('ExtraData', key)
  return upsertRow(dialect, 'ExtraData', { ...key, [column]: text, [other]: rest }, Object.keys(key))
}

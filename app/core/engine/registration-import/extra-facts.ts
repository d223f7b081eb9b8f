import type { Database, Statement } from '../../db/database'
import { alignRows, type RowValues } from '../../db/statements'
import type { SimpleKind } from './import-fields'

/** Where facts about an archer stand that have no column in his entry. E holds the e-mail and the postal address. */
export const EXTRA_TYPES = {
  EMAIL: 'E',
  CAPTION: 'C',
  PHOTONAME: 'X',
  EXTRAS: 'P',
  'ID-OC': 'Z',
} as const satisfies Partial<Record<SimpleKind, string>>

interface ExtraRow extends RowValues {
  EdId: number
  EdType: string
  EdEvent: string
  EdEmail: string
  EdExtra: string
}

/** The extra facts about a competition's archers. */
export const readExtraFacts = (db: Database, tournamentId: number) =>
  db.query<ExtraRow>(
    `SELECT EdId, EdType, EdEvent, EdEmail, EdExtra FROM ExtraData JOIN Entries ON EnId = EdId
     WHERE EnTournament = ? AND EdEvent = ''`,
    [tournamentId],
  )

/** What is to be written of an entry's row of one type; nothing takes the row away. */
export interface ExtraChange {
  entry: { EnId: number }
  type: string
  values: Partial<Pick<ExtraRow, 'EdEmail' | 'EdExtra'>> | null
}

/** The statements that write the changes in their order, and leave all else in their rows as it is. */
export function extraStatements(stored: readonly ExtraRow[], changes: readonly ExtraChange[]): Statement[] {
  const keyOf = (id: number, type: string) => `${id}|${type}`
  const rows = new Map(stored.map((row) => [keyOf(row.EdId, row.EdType), row]))
  for (const { entry, type, values } of changes) {
    const key = keyOf(entry.EnId, type)
    const empty = { EdId: entry.EnId, EdType: type, EdEvent: '', EdEmail: '', EdExtra: '' }
    if (values) rows.set(key, { ...(rows.get(key) ?? empty), ...values })
    else rows.delete(key)
  }
  return alignRows('ExtraData', ['EdId', 'EdType', 'EdEvent'], stored, [...rows.values()])
}

const encoder = new TextEncoder()
const text = (value: string) => `s:${encoder.encode(value).length}:"${value}";`

/** A postal address as Ianseo keeps it: in the form in which PHP writes objects. */
export function serializedAddress(address: Record<'address' | 'zip' | 'city' | 'province' | 'country', string>) {
  const lines = [
    ['Address', address.address],
    ['ZIP', address.zip],
    ['City', address.city],
    ['Province', address.province],
    ['Country', address.country],
  ] as const
  const fields = lines.map(([name, value]) => text(name) + text(value)).join('')
  return `O:8:"stdClass":1:{${text('Address')}O:8:"stdClass":5:{${fields}}}`
}

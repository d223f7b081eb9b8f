import type { Database, Statement } from '../../db/database'
import type { ExtraDataRow } from '../../db/schema'
import { alignRows } from '../../db/statements'

interface Place {
  type: string
  column: 'EdEmail' | 'EdExtra'
  length?: number
}

/** Where facts about an archer stand that his entry has no column for. Two of them may share a row. */
const FACTS = {
  email: { type: 'E', column: 'EdEmail', length: 100 },
  address: { type: 'E', column: 'EdExtra' },
  caption: { type: 'C', column: 'EdExtra' },
  photoName: { type: 'X', column: 'EdExtra' },
  extras: { type: 'P', column: 'EdExtra' },
  localBib: { type: 'Z', column: 'EdExtra', length: 200 },
} as const satisfies Record<string, Place>
export type ExtraFact = keyof typeof FACTS

/** The extra facts about a competition's archers, or about one of them. */
export const readExtras = (db: Database, tournamentId: number, entryId?: number) =>
  db.query<ExtraDataRow>(
    `SELECT EdId, EdType, EdEvent, EdEmail, EdExtra FROM ExtraData JOIN Entries ON EnId = EdId
     WHERE EnTournament = ? AND EdEvent = ''${entryId ? ' AND EdId = ?' : ''}`,
    entryId ? [tournamentId, entryId] : [tournamentId],
  )

const keyOf = (id: number, type: string) => `${id}|${type}`

/** Finds what is stored of an archer; an empty text where that is nothing. */
export function extrasIn(extras: readonly ExtraDataRow[]) {
  const rows = new Map(extras.map((row) => [keyOf(row.EdId, row.EdType), row]))
  return (entryId: number, fact: ExtraFact) =>
    rows.get(keyOf(entryId, FACTS[fact].type))?.[FACTS[fact].column].trim() ?? ''
}

/** New facts about an entry; an empty text takes one away. */
export interface ExtraChange {
  entry: { EnId: number }
  facts: { readonly [Fact in ExtraFact]?: string }
}

/** The statements that write the changes in their order, and leave all else as it is. A row that says nothing any more goes. */
export function extraStatements(stored: readonly ExtraDataRow[], changes: readonly ExtraChange[]): Statement[] {
  const rows = new Map(stored.map((row) => [keyOf(row.EdId, row.EdType), row]))
  for (const { entry, facts } of changes) {
    for (const [fact, { type, column, length }] of Object.entries<Place>(FACTS)) {
      const given = facts[fact as ExtraFact]
      if (given === undefined) continue
      const key = keyOf(entry.EnId, type)
      const empty = { EdId: entry.EnId, EdType: type, EdEvent: '', EdEmail: '', EdExtra: '' }
      const row = { ...(rows.get(key) ?? empty), [column]: given.trim().slice(0, length) }
      if (row.EdEmail.trim() || row.EdExtra.trim()) rows.set(key, row)
      else rows.delete(key)
    }
  }
  return alignRows('ExtraData', ['EdId', 'EdType', 'EdEvent'], stored, [...rows.values()])
}

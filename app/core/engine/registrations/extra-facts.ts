import type { Database, Statement } from '../../db/database'
import type { ExtraDataRow } from '../../db/schema'
import { alignRows } from '../../db/statements'

/** Ianseo may use any letter: a fact that it does not know takes a digit. */
type EdType = 'E' | 'C' | 'X' | 'P' | 'Z' | `${0 | 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9}`
type Column = 'EdEmail' | 'EdExtra'

/** Where facts about an archer stand that his entry has no column for: by the type and the column of their row. */
const PLACES = {
  E: { EdEmail: 'email', EdExtra: 'address' },
  C: { EdExtra: 'caption' },
  X: { EdExtra: 'photoName' },
  P: { EdExtra: 'extras' },
  Z: { EdExtra: 'localBib' },
} as const satisfies { readonly [Type in EdType]?: { readonly [Name in Column]?: string } }

type ValueOf<Group> = Group extends unknown ? Group[keyof Group] : never
export type ExtraFact = ValueOf<ValueOf<typeof PLACES>>

const LONGEST: { readonly [Fact in ExtraFact]?: number } = { email: 100, localBib: 200 }

const FACTS = Object.entries(PLACES).flatMap(([type, columns]) =>
  Object.entries(columns).map(
    ([column, fact]) => ({ fact, type, column }) as { fact: ExtraFact; type: EdType; column: Column },
  ),
)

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
  return (entryId: number, wanted: ExtraFact) => {
    const { type, column } = FACTS.find(({ fact }) => fact === wanted)!
    return rows.get(keyOf(entryId, type))?.[column].trim() ?? ''
  }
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
    for (const { fact, type, column } of FACTS) {
      const given = facts[fact]
      if (given === undefined) continue
      const key = keyOf(entry.EnId, type)
      const empty = { EdId: entry.EnId, EdType: type, EdEvent: '', EdEmail: '', EdExtra: '' }
      const row = { ...(rows.get(key) ?? empty), [column]: given.trim().slice(0, LONGEST[fact]) }
      if (row.EdEmail.trim() || row.EdExtra.trim()) rows.set(key, row)
      else rows.delete(key)
    }
  }
  return alignRows('ExtraData', ['EdId', 'EdType', 'EdEvent'], stored, [...rows.values()])
}

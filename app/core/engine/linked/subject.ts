import type { RowValues } from '../../db/statements'
import type { Fields } from '../../records'

/** What a change is about, as it stands in one database. */
export interface Subject {
  /** Whom or what it names, in the words of the competition. */
  who: string
  /** What stands there of it: by columns and names of fields, or by places on the field. */
  values: Fields
  /** When that was stored, by one of the two clocks that write there. */
  stamp?: { time: string; clock: 'database' | 'server' }
  /** An archer whom it names alone: his rows by table, with all that he has shot. */
  archer?: Readonly<Record<string, readonly RowValues[]>>
  /** The codes of the events below one whose bracket it names. */
  below?: readonly string[]
}

/** The call as its operation reads it. */
export interface Asked {
  path: string
  tournamentId: number
  params: Fields
  sent: Fields
}

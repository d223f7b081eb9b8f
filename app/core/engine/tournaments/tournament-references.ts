import references from './tournament-references.json'

/** Columns by table. */
type Columns = Readonly<Record<string, readonly string[]>>

/**
 * How rows belong to a competition and name its archers, clubs and officials, who get other ids wherever the
 * competition goes. Web editions and linked computers read the same file.
 */
export interface TournamentReferences {
  /** The column that holds the competition's id. */
  tournamentColumn: Readonly<Record<string, string>>
  /** How those columns begin that go on with "Tournament", by table. */
  tournamentTables: Readonly<Record<string, string>>
  /** The column that holds an archer's or a club's id, where nothing else says whose competition a row is in. */
  entryJoined: Readonly<Record<string, string>>
  countryJoined: Readonly<Record<string, string>>
  entry: Columns
  country: Columns
  involved: Columns
  /** A column that tells teams from archers, and the one that holds a club's id for the former. */
  teamOrEntry: Readonly<Record<string, readonly string[]>>
  /** Columns with archers' ids in a JSON list. */
  entryList: Columns
  /** Their rows are shared by all competitions. */
  globalTables: readonly string[]
  /** What is computed anew from the rest. */
  calculated: { tables: readonly string[]; columnPattern: string }
  /** Columns that another database numbers by itself. */
  dropColumns: Columns
}

export const tournamentReferences: TournamentReferences = references

/** The column that names the competition, by table. */
export const tournamentColumns: ReadonlyMap<string, string> = new Map([
  ...Object.entries(references.tournamentColumn),
  ...Object.entries(references.tournamentTables).map(([table, prefix]) => [table, `${prefix}Tournament`] as const),
])

/** Tables whose rows are nothing without their archer, with the column that names him. */
export const ownedByEntry: Readonly<Record<string, string>> = { ...references.entryJoined, Individuals: 'IndId' }

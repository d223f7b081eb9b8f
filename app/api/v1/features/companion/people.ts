import type { Database } from '../../../../core/db/database'
import type { CountriesRow, EntriesRow } from '../../../../core/db/schema'
import { storedName } from '../../../../core/engine/names'

/** What the clubs of a competition are called, by their ids. */
export async function readClubNames(db: Database, tournamentId: number): Promise<ReadonlyMap<number, string>> {
  const rows = await db.query<Pick<CountriesRow, 'CoId' | 'CoName'>>(
    'SELECT CoId, CoName FROM Countries WHERE CoTournament = ?',
    [tournamentId],
  )
  return new Map(rows.map(({ CoId, CoName }) => [CoId, CoName]))
}

type Person = Pick<EntriesRow, 'EnFirstName' | 'EnName' | 'EnCode' | 'EnClass' | 'EnDivision' | 'EnCountry'>

export const licenceOf = ({ EnCode }: Pick<EntriesRow, 'EnCode'>) => EnCode.trim().toUpperCase()

/** An archer as the app writes him: the class stands before the division. */
export const personOf = (row: Person, clubs: ReadonlyMap<number, string>) => ({
  name: storedName(row.EnFirstName, row.EnName),
  club: clubs.get(row.EnCountry) ?? '',
  category: `${row.EnClass} ${row.EnDivision}`.trim(),
})

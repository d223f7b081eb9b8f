import type { Database } from '../../db/database'
import { PROVISIONAL } from '../../db/ids'
import type { QualificationsRow } from '../../db/schema'
import type { RowValues } from '../../db/statements'
import { PLACE_COLUMNS } from '../registrations/registration'
import type { Subject } from './subject'

// Whoever takes an archer out by mistake mostly registers him anew. He is somebody else then for what was shot before.

type Archer = NonNullable<Subject['archer']>

/**
 * The start that an archer has by now in place of the one that was deleted, with what he has shot there. He may have been
 * in the wrong class; a start that he had beside it is another one.
 */
export async function registeredAnew(db: Database, { Entries, Qualifications }: Archer) {
  const { EnId, EnTournament, EnCode } = Entries![0]!
  const [found] = await db.query<Pick<QualificationsRow, 'QuId' | 'QuScore'>>(
    `SELECT QuId, QuScore FROM Entries JOIN Qualifications ON QuId = EnId
     WHERE EnTournament = ? AND EnCode = ? AND EnCode <> '' AND QuSession = ? AND EnId > ?`,
    [EnTournament!, EnCode!, Qualifications?.[0]?.QuSession ?? 0, Number(EnId) > PROVISIONAL ? 0 : EnId!],
  )
  return found
}

const RESULTS = /^(Qualifications|ElabQualifications|QuTieBreakExtra|Vegas|RunArchery\w*)$/
const IDS = /(Id|Entry|Archer)$/

/** What an archer has shot, as that of another entry; its place is its own. */
export function resultsFor(archer: Archer, id: number): Archer {
  const { EnId } = archer.Entries![0]!
  const renewed = (row: RowValues): RowValues =>
    Object.fromEntries(
      Object.entries(row)
        .filter(([name]) => !PLACE_COLUMNS.some((column) => column === name))
        .map(([name, value]) => [name, IDS.test(name) && value === EnId ? id : value]),
    )
  const results = Object.entries(archer).filter(([table]) => RESULTS.test(table))
  return Object.fromEntries(results.map(([table, rows]) => [table, rows.map(renewed)]))
}

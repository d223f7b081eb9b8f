/*
 * Counts a tournament's entries by division and class in one query, then hands back a function
 * that adds up the categories linked to whichever event it is given.
 */
import { groupBy, sum } from '../../collections'
import type { Database } from '../../db/database'
import type { EventClassRow, EventsRow } from '../../db/schema'
import { categoryOf } from '../ranking/ranking'
import { linksOf } from '../rules/event-format'

/** Reads for how many archers an event is there, whether or not they have shot. */
export async function countRegistered(db: Database, tournamentId: number, links: readonly EventClassRow[]) {
  const counts = await db.query<{ division: string; class: string; archers: number }>(
    `SELECT EnDivision AS division, EnClass AS class, COUNT(*) AS archers FROM Entries
     WHERE EnTournament = ? GROUP BY EnDivision, EnClass`,
    [tournamentId],
  )
  const byCategory = groupBy(counts, (row) => categoryOf(row.division, row.class))
  return (event: EventsRow) => {
    // A set, because a category linked twice would otherwise have its archers counted twice; one
    // without entries adds nothing.
    const categories = new Set(linksOf(event, links).map((link) => categoryOf(link.EcDivision, link.EcClass)))
    return sum([...categories].flatMap((category) => byCategory.get(category) ?? []).map(({ archers }) => archers))
  }
}

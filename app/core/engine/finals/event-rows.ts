import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import { folded } from '../../db/folded'
import type { EventsRow } from '../../db/schema'
import { placeholders } from '../../db/statements'

type Event = Pick<EventsRow, 'EvCode'>

/**
 * Reads the rows of some events in one statement, which finds them by `IN ?` behind the competition and names their
 * event. Answers what finds those of each.
 */
export async function readByEvent<Row>(db: Database, sql: string, tournamentId: number, events: readonly Event[]) {
  const codes = events.map(({ EvCode }) => EvCode)
  const rows = await db.query<Row & { event: string }>(sql.replace('IN ?', `IN (${placeholders(codes)})`), [
    tournamentId,
    ...codes,
  ])
  const groups = groupBy(rows, ({ event }) => folded(event))
  return ({ EvCode }: Event) => groups.get(folded(EvCode)) ?? []
}

import type { Database } from '../../../db/database'
import type { EventsRow, GridsRow } from '../../../db/schema'
import { readUnfinished } from '../../results/unfinished'
import { isSameCode } from '../../rules/codes'
import { isLevel } from '../bracket'
import type { countRegistered } from '../registered'
import { emptySlots } from '../seeding'

// What tells before a draw how its matches will be shot.

/** The last target of the field: a session may begin behind those of another one. */
export async function readTargetCount(db: Database, tournamentId: number): Promise<number> {
  const [last] = await db.query<{ target: number | null }>(
    `SELECT MAX(SesTar4Session + CASE SesFirstTarget WHEN 0 THEN 0 ELSE SesFirstTarget - 1 END) AS target
     FROM Session WHERE SesTournament = ? AND SesTar4Session > 0`,
    [tournamentId],
  )
  return last?.target || 32
}

/**
 * Answers what tells how many archers or teams will stand in an event's ranking: nothing while nobody is registered, or
 * teams are still being made up.
 */
export async function countExpected(
  db: Database,
  tournamentId: number,
  registeredIn: Awaited<ReturnType<typeof countRegistered>>,
) {
  const unfinishedIn = await readUnfinished(db, tournamentId)
  const ranked = await db.query<{ event: string; team: number; count: number }>(
    `SELECT IndEvent AS event, 0 AS team, COUNT(*) AS count FROM Individuals
     WHERE IndTournament = ? AND IndRank > 0 GROUP BY IndEvent
     UNION ALL SELECT TeEvent, 1, COUNT(*) FROM Teams
     WHERE TeTournament = ? AND TeRank > 0 AND TeFinEvent = 1 GROUP BY TeEvent`,
    [tournamentId, tournamentId],
  )
  return (event: EventsRow): number | undefined => {
    const isOwn = (row: (typeof ranked)[number]) =>
      isSameCode(row.event, event.EvCode) && row.team === event.EvTeamEvent
    const isShot = !unfinishedIn(event).length
    const expected = isShot ? ranked.find(isOwn)?.count : event.EvTeamEvent ? undefined : registeredIn(event)
    return expected || undefined
  }
}

/**
 * The slots in which nobody will stand, once so many have entered an event: its own and those of the events below it, each
 * of which comes behind the one that it belongs to.
 */
export function emptyPlaces(
  [main, ...below]: readonly [EventsRow, ...EventsRow[]],
  entrants: number | undefined,
  grids: readonly GridsRow[],
): ReadonlyMap<EventsRow, ReadonlySet<number>> {
  const empty = new Map([[main, emptySlots(main, grids, { entrants })]])
  for (const event of below) {
    const above = [...empty.keys()].find(({ EvCode }) => isSameCode(EvCode, event.EvCodeParent))
    const isFed = above && !isLevel(event, above)
    empty.set(event, emptySlots(event, grids, isFed ? { above: empty.get(above) } : { entrants }))
  }
  return empty
}

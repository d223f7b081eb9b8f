/*
 * Works out the places in the events from the stored ranks. withPlaces gives the places event by
 * event; where no bracket is drawn, those still waiting for a shoot-off are then ranked once more
 * among themselves. That step writes into the same row objects that are returned, so the filtering
 * and grouping in between must not copy them.
 */
import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import { folded } from '../../db/folded'
import type { EventsRow } from '../../db/schema'
import { type Places, type Ranked, withPlaces } from '../finals/places'
import { computeEventRanking } from '../ranking/event-ranking'
import { loadRankingEntries } from '../ranking/qualification-ranking.store'

/** An archer in an event. */
export interface Standing extends Places {
  id: number
  event: string
  irmFinal: number
}

type StoredStanding = Standing & Ranked & { so: number }

/**
 * The archers in their events, with their places. Before a draw, those who may have to shoot off for the bracket share
 * one; most competitions end without matches, and there golds part them.
 */
export async function readStandings(
  db: Database,
  tournamentId: number,
  events: readonly EventsRow[],
): Promise<Standing[]> {
  const stored = await db.query<StoredStanding>(
    `SELECT IndId AS id, IndEvent AS event, IndRank AS \`rank\`, IndRankFinal AS finalRank, IndIrmType AS irm,
       IndIrmTypeFinal AS irmFinal, IndSO AS so
     FROM Individuals WHERE IndTournament = ?`,
    [tournamentId],
  )
  const undrawn = new Map(
    events.filter((event) => !event.EvTeamEvent && !event.EvShootOff).map((event) => [folded(event.EvCode), event]),
  )
  const standings = [...groupBy(stored, ({ event }) => folded(event))].flatMap(([code, rows]) =>
    withPlaces(rows, !undrawn.has(code)),
  )
  const waiting = standings.filter(({ so, event }) => so > 0 && undrawn.has(folded(event)))
  // Saves loading the entries when nobody waits.
  const entries = waiting.length ? await loadRankingEntries(db, tournamentId) : []
  for (const tied of groupBy(waiting, ({ event, place }) => `${folded(event)} ${place}`).values()) {
    const ids = new Set(tied.map(({ id }) => id))
    // A copy, so the caller's event keeps its phase. With 0 the ranking sees no bracket to shoot
    // off for, and golds decide.
    const event = { ...undrawn.get(folded(tied[0]!.event))!, EvFinalFirstPhase: 0 }
    const members = entries.filter(({ EnId }) => ids.has(EnId))
    const places = computeEventRanking(event, members, 0)
    // The ranks among the tied start at 1. Two who share place 4 and rank 1 and 2 get 4 and 5;
    // whoever has no rank there stays where he is.
    for (const row of tied) row.place += (places.get(row.id)?.standing.IndRank || 1) - 1
  }
  return standings
}

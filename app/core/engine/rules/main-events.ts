import type { EventClassRow, EventsRow } from '../../db/schema'
import { descendantsOf } from './classification-events'
import { linksOf } from './event-format'
import {
  firstPlaceOf,
  forLosers,
  getRankingPlacesForMode,
  inferRankingModeFromGraph,
  type RankingMode,
} from './ranking-modes'

/** An event as organisers think of it, with the classification events that tell its later places apart. */
export interface MainEvent {
  event: EventsRow
  links: EventClassRow[]
  below: EventsRow[]
  mode: RankingMode
}

/** The events that are none of another one's classification events. */
export const mainEventsOf = (events: readonly EventsRow[], links: readonly EventClassRow[]): MainEvent[] =>
  events
    .filter(({ EvCodeParent }) => !EvCodeParent)
    .sort((a, b) => a.EvProgr - b.EvProgr)
    .map((event) => {
      const sameKind = events.filter(({ EvTeamEvent }) => EvTeamEvent === event.EvTeamEvent)
      const below = descendantsOf(event, sameKind)
      const mode = inferRankingModeFromGraph(event.EvNumQualified, forLosers(event, below))
      return { event, links: linksOf(event, links), below, mode }
    })

/** The classification events that another ranking takes away, with all that was shot in them. */
export function lostWith({ event, below, mode: present }: MainEvent, mode: string, qualified: number): EventsRow[] {
  const places = getRankingPlacesForMode(mode, qualified)
  if (places === getRankingPlacesForMode(present, event.EvNumQualified)) return []
  const isAskedFor = (first: number) => first >= 5 && first <= places && first % 4 === 1
  return forLosers(event, below).filter((each) => !isAskedFor(firstPlaceOf(each)))
}

import type { EventsRow } from '../../db/schema'
import { isLevel } from '../finals/bracket'

/** How many places of an event are told apart; the places after the podium take classification events. */
export const RANKING_MODES = ['podium', 'top8', 'top16', 'top32', 'full'] as const
export type RankingMode = (typeof RANKING_MODES)[number]

const PLACES: Record<string, number> = { podium: 4, top8: 8, top16: 16, top32: 32 }

/** Classification events tell four places apart each. */
const inFours = (places: number) => Math.max(4, 4 * Math.ceil(places / 4))

export const getRankingPlacesForMode = (mode: string, qualified: number) =>
  mode === 'full' ? inFours(qualified) : (PLACES[mode] ?? 4)

type Placed = Pick<EventsRow, 'EvFirstQualified' | 'EvWinnerFinalRank'>

/** The best place that a classification event gives. */
export const firstPlaceOf = ({ EvWinnerFinalRank, EvFirstQualified }: Placed) => EvWinnerFinalRank || EvFirstQualified

type Window = Pick<EventsRow, 'EvFirstQualified' | 'EvNumQualified'>

/** The events for those who lose in a main one, without the brackets for the places after its cut. */
export const forLosers = <Event extends Window>(main: Window | undefined, below: readonly Event[]): Event[] =>
  below.filter((event) => !main?.EvNumQualified || !isLevel(event, main))

/** How many places the classification events of an event tell apart. */
export function inferRankingPlacesFromChildren(events: readonly Placed[]): number {
  if (!events.length) return 4
  const last = Math.max(...events.map(firstPlaceOf))
  return last > 0 ? inFours(last + 3) : 4 * (events.length + 1)
}

/** The mode that an event's classification events come from. */
export function inferRankingModeFromGraph(qualified: number, events: readonly Placed[]): RankingMode {
  const places = inferRankingPlacesFromChildren(events)
  if (!events.length) return 'podium'
  if (qualified > 0 && places >= qualified) return 'full'
  return (['top32', 'top16', 'top8'] as const).find((mode) => places >= PLACES[mode]!) ?? 'podium'
}

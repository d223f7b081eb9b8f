import { isDrawn } from '../ranking/drawn-brackets'
import { teamOf } from '../ranking/team-key'
import type { Pools } from '../round-robin/pools'
import { ROUND_ROBIN } from '../round-robin/round-robin'
import { wholeOf } from '../round-robin/round-robin.reads'
import type { BracketEvent } from './bracket-matches'

/** Whether an event ends with its pools: as long as no bracket is drawn behind them, if it has any. */
export const isOfPools = ({ team, detail: { event } }: BracketEvent) =>
  team && event.EvElimType === ROUND_ROBIN && !isDrawn(event)

interface PoolPlace {
  club: number
  finalRank: number
  /** The best place of those who are level with this one, as long as nobody has settled their order. */
  openFrom?: number
}

/** The places of the clubs once the last match of their only pool is shot. */
function placesIn({ code, detail }: BracketEvent, pools: ReadonlyMap<string, Pools>): PoolPlace[] {
  const pool = pools.get(code)
  if (!pool?.matches.length || pool.isOpen || pool.count > 1) return []
  const before = (detail.event.EvWinnerFinalRank || 1) - 1
  return [...pool.places].map(([club, place]) => {
    const level = pool.openTies.find((clubs) => clubs.includes(club))
    const openFrom = level && before + Math.min(...level.map((club) => pool.places.get(club)!))
    return { club, finalRank: before + place, ...(openFrom && { openFrom }) }
  })
}

/** The events with the final places that clubs have from one pool; where two halves follow it, from these. */
export function placedInPools(events: BracketEvent[], pools: ReadonlyMap<string, Pools>): BracketEvent[] {
  const ofPools = events.filter(isOfPools)
  const clubs = ofPools.flatMap(({ detail }) => detail.entrants)
  return events.map((event) => {
    const halves = ofPools.filter(({ code }) => wholeOf(code) === event.code)
    if (!isOfPools(event) || (!halves.length && !pools.has(event.code))) return event
    const { entrants } = event.detail
    // In Division 1 nobody has qualified: clubs are placed by hand, and in the halves they have no rows at all.
    const hasQualification = event.detail.event.EvFinalFirstPhase > 0 || entrants.some(({ score }) => score)
    const placed = (halves.length ? halves : [event])
      .flatMap((half) => placesIn(half, pools))
      .flatMap(({ club, ...place }) => {
        const entrant = [...entrants, ...clubs].find(({ id }) => teamOf(id) === club)
        return entrant ? { ...entrant, ...place, ...(!hasQualification && { rank: 0, place: 0 }) } : []
      })
    const others = hasQualification ? entrants.filter(({ id }) => placed.every((one) => one.id !== id)) : []
    return {
      ...event,
      isInPools: true,
      parent: ofPools.find(({ code }) => code === wholeOf(event.code))?.code ?? event.parent,
      detail: { ...event.detail, entrants: [...placed, ...others.map((one) => ({ ...one, finalRank: 0 }))] },
    }
  })
}

import { teamOf } from '../ranking/team-key'
import type { OnePool } from '../round-robin/one-pool'
import { ROUND_ROBIN } from '../round-robin/round-robin'
import { wholeOf } from '../round-robin/round-robin.reads'
import type { BracketEvent } from './bracket-matches'

/** Whether an event ends with its pools. */
export const isOfPools = ({ team, detail: { event } }: BracketEvent) =>
  team && event.EvElimType === ROUND_ROBIN && !event.EvFinalFirstPhase

/** The places of the clubs once the last match of their pool is shot. */
function placesIn(
  { code, detail }: BracketEvent,
  pools: ReadonlyMap<string, OnePool>,
): [club: number, place: number][] {
  const pool = pools.get(code)
  if (!pool?.matches.length || pool.isOpen) return []
  const before = (detail.event.EvWinnerFinalRank || 1) - 1
  return [...pool.places].map(([club, place]) => [club, before + place])
}

/** The events with the final places that clubs have from one pool; where two halves follow it, from these. */
export function placedInPools(events: BracketEvent[], pools: ReadonlyMap<string, OnePool>): BracketEvent[] {
  const ofPools = events.filter(isOfPools)
  const clubs = ofPools.flatMap(({ detail }) => detail.entrants)
  return events.map((event) => {
    const halves = ofPools.filter(({ code }) => wholeOf(code) === event.code)
    if (!isOfPools(event) || (!halves.length && !pools.has(event.code))) return event
    const { entrants } = event.detail
    // In Division 1 nobody has qualified: clubs are placed by hand, and in the halves they have no rows at all.
    const hasQualification = entrants.some(({ score }) => score)
    const placed = (halves.length ? halves : [event])
      .flatMap((half) => placesIn(half, pools))
      .flatMap(([club, finalRank]) => {
        const entrant = [...entrants, ...clubs].find(({ id }) => teamOf(id) === club)
        return entrant ? { ...entrant, finalRank, ...(!hasQualification && { rank: 0, place: 0 }) } : []
      })
    const others = hasQualification ? entrants.filter(({ id }) => placed.every((one) => one.id !== id)) : []
    return {
      ...event,
      parent: ofPools.find(({ code }) => code === wholeOf(event.code))?.code ?? event.parent,
      detail: { ...event.detail, entrants: [...placed, ...others.map((one) => ({ ...one, finalRank: 0 }))] },
    }
  })
}

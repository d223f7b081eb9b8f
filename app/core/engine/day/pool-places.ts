import { type BracketEntrant, unqualified } from '../finals/entrants'
import { isDrawn } from '../ranking/drawn-brackets'
import { teamKey, teamOf } from '../ranking/team-key'
import type { Pools } from '../round-robin/pools'
import { ROUND_ROBIN } from '../round-robin/round-robin'
import { wholeOf } from '../round-robin/round-robin.reads'
import type { BracketEvent } from './bracket-matches'

/** Whether an event ends with its pools: as long as no bracket is drawn behind them, if it has any. */
export const isOfPools = ({ team, detail: { event } }: BracketEvent) =>
  team && event.EvElimType === ROUND_ROBIN && !isDrawn(event)

/** The clubs with their places once the last match of their only pool is shot. */
function placesIn({ code, detail }: BracketEvent, pools: ReadonlyMap<string, Pools>): BracketEntrant[] {
  const pool = pools.get(code)
  if (!pool?.matches.length || pool.isOpen || pool.count > 1) return []
  const before = (detail.event.EvWinnerFinalRank || 1) - 1
  return pool.clubs.map(({ id, place, clubCode, club, clubName }) => {
    const level = pool.openTies.find((clubs) => clubs.includes(id))
    return unqualified({
      id: teamKey(id, 0),
      code: clubCode,
      clubCode,
      club,
      clubName,
      members: [],
      finalRank: before + place,
      ...(level && { openFrom: before + Math.min(...level.map((each) => pool.places.get(each)!)) }),
    })
  })
}

/** The events with the final places that clubs have from one pool; where two halves follow it, these stand for it. */
export function placedInPools(events: BracketEvent[], pools: ReadonlyMap<string, Pools>): BracketEvent[] {
  const ofPools = events.filter(isOfPools)
  return events.flatMap((event): BracketEvent | [] => {
    if (isOfPools(event) && ofPools.some(({ code }) => code === wholeOf(event.code))) return []
    const halves = ofPools.filter(({ code }) => wholeOf(code) === event.code)
    if (!isOfPools(event) || (!halves.length && !pools.has(event.code))) return event
    const { entrants } = event.detail
    // Clubs that were placed by hand have qualified nowhere, and some have no rows in the event.
    const hasQualification = event.detail.event.EvFinalFirstPhase > 0 || entrants.some(({ score }) => score)
    const placed = (halves.length ? halves : [event])
      .flatMap((half) => placesIn(half, pools))
      .map((club) => {
        const entrant = entrants.find(({ id }) => teamOf(id) === teamOf(club.id))
        const { rank, place } = (hasQualification && entrant) || club
        return { ...club, ...entrant, finalRank: club.finalRank, rank, place }
      })
    const others = hasQualification ? entrants.filter(({ id }) => placed.every((one) => one.id !== id)) : []
    return {
      ...event,
      isInPools: true,
      detail: { ...event.detail, entrants: [...placed, ...others.map((one) => ({ ...one, finalRank: 0 }))] },
    }
  })
}

import { groupBy } from '../../collections'
import type { RunArcheryRankRow } from '../../db/schema'
import type { EventFormat } from './event-format'
import { PHASE, type Slot } from './phases'
import { isPlace } from './race-ranks'
import {
  type Entrant,
  hasResult,
  newLaps,
  newRank,
  placeholderOf,
  type RaceId,
  type RaceRows,
  rankKey,
} from './race-rows'
import { lapsByKey } from './recalculation'

/** A place in the next phase, and who has reached it; nobody where too few are ranked. */
export interface Pick {
  slot: Slot
  rank?: RunArcheryRankRow
  /** "Q" by place, "q" by time. */
  mark: 'Q' | 'q'
}

const slotOf = ({ RarPool, RarFromType, RarFromRank }: RunArcheryRankRow): Slot => ({
  pool: RarPool,
  fromType: RarFromType,
  fromRank: RarFromRank,
})
const idOf = ({ pool, fromType, fromRank }: Slot) => `${pool}|${fromType}|${fromRank}`

/** The order in which equals go on: as lots were drawn before, and by new lots behind them. */
export function lotsOf(slots: readonly Slot[], next: readonly RunArcheryRankRow[], random: () => number) {
  const order = new Map(slots.map((slot, index) => [idOf(slot), index]))
  const lots = new Map(next.map((rank) => [rankKey(rank), order.get(idOf(slotOf(rank))) ?? slots.length]))
  return (key: string) => {
    const lot = lots.get(key) ?? slots.length + random()
    lots.set(key, lot)
    return lot
  }
}

/** Whoever goes on by his place, the best first, pool by pool. A mark that leaves the rank also lets go on. */
const rankedOrder = (ranks: readonly RunArcheryRankRow[], lotOf: (key: string) => number) =>
  ranks
    .filter(({ RarIrmType, RarRank }) => [0, 5].includes(RarIrmType) && isPlace(RarRank))
    .toSorted(
      (one, other) =>
        one.RarPool - other.RarPool || one.RarRank - other.RarRank || lotOf(rankKey(one)) - lotOf(rankKey(other)),
    )

/** Who takes which place of the next phase. */
export function picksFor(
  slots: readonly Slot[],
  from: number,
  ranks: readonly RunArcheryRankRow[],
  lapsOf: (rank: RunArcheryRankRow) => number,
  lotOf: (key: string) => number,
): Pick[] {
  const ranked = rankedOrder(ranks, lotOf)
  if (from === PHASE.qualification) {
    return slots.map((slot) => ({ slot, rank: ranked[slot.fromRank - 1], mark: 'Q' }))
  }
  const pools = groupBy(ranked, ({ RarPool }) => RarPool)
  const byPlace = new Map(
    slots.filter(({ fromType }) => fromType).map((slot) => [slot, pools.get(slot.fromType)?.[slot.fromRank - 1]]),
  )
  const taken = new Set(byPlace.values())
  const others = ranked
    .filter((rank) => !taken.has(rank))
    .toSorted((one, other) => lapsOf(other) - lapsOf(one) || one.RarTimeFinal - other.RarTimeFinal)
  return slots.map((slot) =>
    slot.fromType ? { slot, rank: byPlace.get(slot), mark: 'Q' } : { slot, rank: others[slot.fromRank - 1], mark: 'q' },
  )
}

/** The places with those to whom they went before, whatever became of the ranking since. */
export function picksInOrder(
  picks: readonly Pick[],
  ranks: readonly RunArcheryRankRow[],
  order: readonly string[],
): Pick[] {
  const byKey = new Map(ranks.map((rank) => [rankKey(rank), rank]))
  return picks.map((pick, index) => ({ ...pick, rank: byKey.get(order[index] ?? '') }))
}

/** The keys of whoever stands in a phase, in the order of its places. */
export function orderOf(slots: readonly Slot[], ranks: readonly RunArcheryRankRow[]): string[] {
  const keys = new Map(ranks.map((rank) => [idOf(slotOf(rank)), rankKey(rank)]))
  return slots.map((slot) => keys.get(idOf(slot)) ?? '')
}

/** When and where somebody starts, which belongs to the race and not to him. */
const placeOf = ({
  RarStartlist,
  RarDateTimeStart,
  RarCallTime,
  RarGroup,
  RarTarget,
}: RunArcheryRankRow): Partial<RunArcheryRankRow> => ({
  RarStartlist,
  RarDateTimeStart,
  RarCallTime,
  RarGroup,
  RarTarget,
})

/** A place that is missing starts with the others of its race, at the first target that they leave free. */
function furtherPlace(pool: readonly RunArcheryRankRow[], given: number): Partial<RunArcheryRankRow> {
  const [first] = pool
  if (!first) return {}
  const used = new Set(pool.map(({ RarTarget }) => RarTarget))
  if (used.has(0)) return { ...placeOf(first), RarTarget: 0 }
  const free = Array.from({ length: pool.length + given + 1 }, (_, index) => index + 1).filter(
    (target) => !used.has(target),
  )
  return { ...placeOf(first), RarTarget: free[given]! }
}

/**
 * The next phase with these athletes. Whoever stays in his race keeps all that he has run in it; who comes in takes over
 * the start of somebody who is gone. Answers, too, how many of those who are gone had a result.
 */
export function fillPhase(
  race: RaceId,
  format: EventFormat,
  picks: readonly Pick[],
  stored: RaceRows,
  runnerOf: (entrant: Entrant, lap: number) => number,
): RaceRows & { lost: number } {
  const lapsOf = lapsByKey(stored)
  const ranks: RaceRows['ranks'] = []
  const laps: RaceRows['laps'] = []
  const gone: RunArcheryRankRow[] = []
  const order = new Map(picks.map(({ slot }, index) => [idOf(slot), index]))
  const indexOf = (rank: RunArcheryRankRow) => order.get(idOf(slotOf(rank))) ?? picks.length
  for (const [pool, chosen] of groupBy(picks, ({ slot }) => slot.pool)) {
    const before = stored.ranks
      .filter(({ RarPool }) => RarPool === pool)
      .toSorted((one, other) => indexOf(one) - indexOf(other))
    const keys = new Set(chosen.map(({ rank }) => rank && rankKey(rank)))
    const staying = new Map(before.filter((rank) => keys.has(rankKey(rank))).map((rank) => [rankKey(rank), rank]))
    const free = before.filter((rank) => !keys.has(rankKey(rank)))
    gone.push(...free)
    const places = free.map(placeOf)
    let further = 0
    for (const { slot, rank } of chosen) {
      const kept = rank && staying.get(rankKey(rank))
      if (kept) {
        const from = { fromType: slot.fromType, fromRank: slot.fromRank }
        ranks.push({ ...kept, RarFromType: from.fromType, RarFromRank: from.fromRank })
        const run = lapsOf.get(rankKey(kept)) ?? []
        laps.push(...run.map((lap) => ({ ...lap, RaFromType: from.fromType, RaFromRank: from.fromRank })))
        continue
      }
      const entrant = rank ? { entry: rank.RarEntry, sub: rank.RarSubTeam } : placeholderOf(slot)
      const place = places.shift() ?? furtherPlace(before, further++)
      ranks.push({ ...newRank(race, entrant, slot), ...place, RarBib: rank?.RarBib ?? '' })
      laps.push(...newLaps(race, format, entrant, (lap) => (rank ? runnerOf(entrant, lap) : 0), slot))
    }
  }
  const lost = gone.filter((rank) => hasResult(rank, lapsOf.get(rankKey(rank)) ?? [])).length
  return { ranks, laps, lost }
}

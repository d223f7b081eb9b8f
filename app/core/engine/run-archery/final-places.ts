import type { RunArcheryRankRow } from '../../db/schema'
import type { EventFormat } from './event-format'
import { phasesOf } from './phases'
import { isPlace, rankRace } from './race-ranks'
import { isEmptySlot, rankKey } from './race-rows'
import { lapsRun } from './recalculation'

export interface TimedRun extends RunArcheryRankRow {
  /** The seconds of its laps that were timed. */
  timed: number
}

/**
 * The final places of an event by the keys of who has run it, 0 for whoever is out: those of its last phase, and behind
 * them the others by the phase that they have reached. Nobody has one before all have finished.
 */
export function finalPlaces(runs: readonly TimedRun[], format: EventFormat): ReadonlyMap<string, number> {
  const [last, ...before] = phasesOf(format)
    .toReversed()
    .map((phase) => runs.filter(({ RarPhase, RarEntry }) => RarPhase === phase && !isEmptySlot(RarEntry)))
  const isFinished = ({ RarTimeTotal, RarIrmType }: RunArcheryRankRow) => RarTimeTotal > 0 || RarIrmType > 0
  if (!last?.length || !last.every(isFinished)) return new Map()

  const places = new Map(last.map((run) => [rankKey(run), isPlace(run.RarRank) ? run.RarRank : 0]))
  for (const phase of before) {
    const ahead = places.size
    const others = phase.filter((run) => !places.has(rankKey(run)))
    const ranks = rankRace(
      others.map((run) => ({
        key: rankKey(run),
        pool: 0,
        lapsDone: lapsRun(run, run.timed, format),
        final: run.RarTimeFinal,
        irm: run.RarIrmType,
      })),
    )
    for (const [key, rank] of ranks) places.set(key, isPlace(rank) ? ahead + rank : 0)
  }
  return places
}

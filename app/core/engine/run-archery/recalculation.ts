/*
 * Derives from the entered values of a phase everything that follows from them. Penalties of each
 * lap come first, then the totals of each athlete or team from those laps, and last the places,
 * which need all totals. Nothing is written, and the rows passed in are not altered. Rows whose
 * values come out the same are returned as the same objects.
 */
import { groupBy, sum } from '../../collections'
import type { EventFormat } from './event-format'
import { raceTotals, shootPenalties, toMilliseconds } from './penalties'
import { FINAL_A, PHASE } from './phases'
import { isPlace, rankRace } from './race-ranks'
import { lapKey, type RaceRows, rankKey } from './race-rows'

const NO_SHOOT = { loops: 0, arrowPenalty: 0, loopPenalty: 0 }

/**
 * Looks only at the columns in values; the rest of the row does not matter.
 */
const isSame = <Row extends object>(row: Row, values: Partial<Row>) =>
  (Object.keys(values) as (keyof Row)[]).every((column) => row[column] === values[column])

/** The laps of each athlete or team. */
export const lapsByKey = ({ laps }: Pick<RaceRows, 'laps'>) => groupBy(laps, lapKey)

/** Works out the penalties, totals and ranks of a phase anew. `classOf` tells the class of an athlete. */
export function recalculate(
  race: RaceRows,
  format: EventFormat,
  phase: number,
  classOf: (key: string) => string,
): RaceRows {
  // There can be more laps than shoots: in a sprint with three laps and two shoots, lap 3 has no
  // penalties whatever its row says.
  const laps = race.laps.map((lap) => {
    const { loops, arrowPenalty, loopPenalty } =
      lap.RaLap > format.shoots.length
        ? NO_SHOOT
        : shootPenalties({ arrows: lap.RaArrowsShot, hits: lap.RaHits, loopsDone: lap.RaLoopDone }, format)
    const penalties = { RaLoopAssigned: loops, RaArrowPenalty: arrowPenalty, RaLoopPenalty: loopPenalty }
    return isSame(lap, penalties) ? lap : Object.assign({}, lap, penalties)
  })
  // Groups the new laps; the old ones would bring outdated penalties into the totals.
  const lapsOf = lapsByKey({ laps })
  const runs = race.ranks.map((rank) => {
    const key = rankKey(rank)
    const run = (lapsOf.get(key) ?? []).map((lap) => ({
      lapTime: lap.RaLapTime,
      arrowPenalty: lap.RaArrowPenalty,
      loopPenalty: lap.RaLoopPenalty,
    }))
    const totals = raceTotals(run, {
      timeTotal: rank.RarTimeTotal,
      plus: rank.RarTimeAdjustPlus,
      minus: rank.RarTimeAdjustMinus,
    })
    const values = {
      RarTimeTotal: totals.running,
      RarArrowTotalPenalty: totals.arrowPenalty,
      RarLoopTotalPenalty: totals.loopPenalty,
      RarTimeFinal: totals.final,
      RarLaps: totals.lapsDone,
      RarDateTimeFinish: totals.running ? toMilliseconds(rank.RarDateTimeStart + totals.running) : 0,
    }
    // Takes the new totals. A total of 400 with no timed laps counts as the whole distance, while
    // 380.5 from laps of 180 and 200.5 stays at two laps.
    const lapsDone = lapsRun(values, timedIn(lapsOf.get(key)), format)
    const standing = { lapsDone, final: totals.final, irm: rank.RarIrmType }
    return { rank, values, item: { key, pool: rank.RarPool, ...standing } }
  })

  const items = runs.map(({ item }) => item)
  const places = rankRace(items)
  // Adding the class to the pool makes rankRace place each class of a pool separately. Teams have
  // no class place and get their rank instead.
  const classPlaces = format.team
    ? undefined
    : rankRace(items.map((item) => ({ ...item, pool: `${item.pool}|${classOf(item.key)}` })))
  // Counts everyone in final A, with a result or not: with 10 in it, the winner of final B is
  // 11th. In other phases it is 0 and shifts nothing.
  const inFinalA = phase === PHASE.final ? items.filter(({ pool }) => pool === FINAL_A).length : 0
  const ranks = runs.map(({ rank, values, item: { key, pool } }) => {
    const place = places.get(key)!
    // Final B decides the places behind final A.
    const RarRank = pool !== FINAL_A && isPlace(place) ? place + inFinalA : place
    const ranked = { ...values, RarRank, RarRankClass: classPlaces?.get(key) ?? RarRank }
    return isSame(rank, ranked) ? rank : Object.assign({}, rank, ranked)
  })
  return { ranks, laps }
}

/** The seconds of somebody's laps that were timed. */
export const timedIn = (laps: RaceRows['laps'] = []) => sum(laps.map(({ RaLapTime }) => RaLapTime))

/** Whoever has run longer than his timed laps together has run every lap, though nobody timed them all. */
export const lapsRun = (
  { RarLaps, RarTimeTotal }: { RarLaps: number; RarTimeTotal: number },
  timed: number,
  { laps }: Pick<EventFormat, 'laps'>,
) => (RarTimeTotal > toMilliseconds(timed) ? laps : RarLaps)

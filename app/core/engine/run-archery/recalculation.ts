import { groupBy } from '../../collections'
import type { EventFormat } from './event-format'
import { raceTotals, shootPenalties, toMilliseconds } from './penalties'
import { FINAL_A, PHASE } from './phases'
import { isPlace, rankRace } from './race-ranks'
import { lapKey, type RaceRows, rankKey } from './race-rows'

const NO_SHOOT = { loops: 0, arrowPenalty: 0, loopPenalty: 0 }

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
  const laps = race.laps.map((lap) => {
    const { loops, arrowPenalty, loopPenalty } =
      lap.RaLap > format.shoots.length
        ? NO_SHOOT
        : shootPenalties({ arrows: lap.RaArrowsShot, hits: lap.RaHits, loopsDone: lap.RaLoopDone }, format)
    const penalties = { RaLoopAssigned: loops, RaArrowPenalty: arrowPenalty, RaLoopPenalty: loopPenalty }
    return isSame(lap, penalties) ? lap : Object.assign({}, lap, penalties)
  })
  const lapsOf = lapsByKey({ laps })
  const ranks = race.ranks.map((rank) => {
    const run = (lapsOf.get(rankKey(rank)) ?? []).map((lap) => ({
      lapTime: lap.RaLapTime,
      arrowPenalty: lap.RaArrowPenalty,
      loopPenalty: lap.RaLoopPenalty,
    }))
    const totals = raceTotals(run, {
      timeTotal: rank.RarTimeTotal,
      plus: rank.RarTimeAdjustPlus,
      minus: rank.RarTimeAdjustMinus,
    })
    return Object.assign({}, rank, {
      RarTimeTotal: totals.running,
      RarArrowTotalPenalty: totals.arrowPenalty,
      RarLoopTotalPenalty: totals.loopPenalty,
      RarTimeFinal: totals.final,
      RarLaps: totals.lapsDone,
      RarDateTimeFinish: totals.running ? toMilliseconds(rank.RarDateTimeStart + totals.running) : 0,
    })
  })

  const items = ranks.map((rank) => ({
    key: rankKey(rank),
    pool: rank.RarPool,
    lapsDone: lapsRun(rank, format),
    final: rank.RarTimeFinal,
    irm: rank.RarIrmType,
  }))
  const places = rankRace(items)
  const classPlaces = format.team
    ? places
    : rankRace(items.map((item) => ({ ...item, pool: `${item.pool}|${classOf(item.key)}` })))
  const inFinalA = phase === PHASE.final ? ranks.filter(({ RarPool }) => RarPool === FINAL_A).length : 0
  for (const rank of ranks) {
    const place = places.get(rankKey(rank))!
    // Final B decides the places behind final A.
    rank.RarRank = rank.RarPool !== FINAL_A && isPlace(place) ? place + inFinalA : place
    rank.RarRankClass = format.team ? rank.RarRank : classPlaces.get(rankKey(rank))!
  }
  return { ranks, laps }
}

/** Whoever has a running time alone has run every lap: nobody timed them one by one. */
export const lapsRun = (
  { RarLaps, RarTimeTotal }: { RarLaps: number; RarTimeTotal: number },
  { laps }: Pick<EventFormat, 'laps'>,
) => (RarLaps === 0 && RarTimeTotal > 0 ? laps : RarLaps)

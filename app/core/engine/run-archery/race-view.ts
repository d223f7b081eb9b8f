/*
 * Turns a stored race into the plain object that scorers' screens work with. Ranks are put in
 * starting order, and each one is joined by its key to a person, a note and its laps, so the rank
 * rows alone decide who appears. Nothing is calculated or written here: times, penalties and ranks
 * are passed on as they stand in the rows. The types at the end are derived from the returned
 * object and follow it when a field changes.
 */
import { compareCodes } from '../../collections'
import type { RunArcheryRankRow } from '../../db/schema'
import { irmMark } from '../ranking/irm'
import type { Race } from './race-reads'
import { rankKey } from './race-rows'
import { lapsByKey } from './recalculation'
import { isoStart } from './start-times'

/**
 * Orders by pool, start time and bib number, so bib 9 comes before 10. Bibs without a leading
 * number count as 0 and come first; 12 and 12A tie as numbers and are then told apart as text.
 */
const byStart = (one: RunArcheryRankRow, other: RunArcheryRankRow) =>
  one.RarPool - other.RarPool ||
  compareCodes(one.RarStartlist, other.RarStartlist) ||
  (Number.parseInt(one.RarBib, 10) || 0) - (Number.parseInt(other.RarBib, 10) || 0) ||
  compareCodes(one.RarBib, other.RarBib)

export const eventOf = ({ id: { team }, event }: Pick<Race, 'id' | 'event'>) => ({
  code: event.EvCode,
  team,
  name: event.EvEventName,
})

/** A phase as scorers see it: each athlete or team with its laps, times and rank. */
export function raceView(race: Race, notes: Readonly<Record<string, string>>) {
  // Grouped once for the whole race, not once per athlete.
  const lapsOf = lapsByKey(race)
  return {
    event: eventOf(race),
    format: race.format,
    phase: race.id.phase,
    rows: race.ranks.toSorted(byStart).map((rank) => {
      const key = rankKey(rank)
      // A place that nobody has taken yet has no person: it stays in the list as empty, with blank
      // texts.
      const person = race.people.get(key)
      return {
        key,
        empty: !person,
        name: person?.name ?? '',
        club: person?.club ?? '',
        clubCode: person?.clubCode ?? '',
        category: person?.category ?? '',
        bib: rank.RarBib,
        pool: rank.RarPool,
        group: rank.RarGroup,
        target: rank.RarTarget,
        startAt: isoStart(rank.RarStartlist),
        startEpoch: rank.RarDateTimeStart,
        finishEpoch: rank.RarDateTimeFinish,
        running: rank.RarTimeTotal,
        arrowPenalty: rank.RarArrowTotalPenalty,
        loopPenalty: rank.RarLoopTotalPenalty,
        plus: rank.RarTimeAdjustPlus,
        minus: rank.RarTimeAdjustMinus,
        final: rank.RarTimeFinal,
        lapsDone: rank.RarLaps,
        rank: rank.RarRank,
        rankClass: rank.RarRankClass,
        irm: rank.RarIrmType,
        irmLabel: irmMark(rank.RarIrmType),
        qualified: rank.RarQualified,
        fromRank: rank.RarFromRank,
        fromType: rank.RarFromType,
        note: notes[key] ?? '',
        laps: (lapsOf.get(key) ?? []).map((lap) => ({
          lap: lap.RaLap,
          lapTime: lap.RaLapTime,
          arrows: lap.RaArrowsShot,
          hits: lap.RaHits,
          loops: lap.RaLoopAssigned,
          loopsDone: lap.RaLoopDone,
          arrowPenalty: lap.RaArrowPenalty,
          loopPenalty: lap.RaLoopPenalty,
          runner: lap.RaArcher,
          runnerName: race.runners.get(lap.RaArcher) ?? '',
        })),
      }
    }),
  }
}
export type RaceView = ReturnType<typeof raceView>
export type RaceViewRow = RaceView['rows'][number]
export type LapView = RaceViewRow['laps'][number]

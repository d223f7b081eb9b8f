import type { Statement } from '../../db/database'
import { rowOf } from '../../db/rows'
import type { RunArcheryRankRow, RunArcheryRow } from '../../db/schema'
import type { Table } from '../../db/schema/columns'
import { RunArchery, RunArcheryRank } from '../../db/schema/run-archery'
import { alignRows } from '../../db/statements'
import type { EventFormat } from './event-format'
import type { Slot } from './phases'

/** An event's race in one phase. */
export interface RaceId {
  tournamentId: number
  team: number
  event: string
  phase: number
}

/** An athlete, or a club with the number of its team. */
export interface Entrant {
  entry: number
  sub: number
}

export const keyOf = ({ entry, sub }: Entrant) => `${entry}-${sub}`

export function entrantOf(key: string): Entrant {
  const [entry = '', ...sub] = key.split('-')
  return { entry: Number.parseInt(entry, 10) || 0, sub: Number.parseInt(sub.join('-'), 10) || 0 }
}

export const rankKey = ({ RarEntry, RarSubTeam }: RunArcheryRankRow) => keyOf({ entry: RarEntry, sub: RarSubTeam })
export const lapKey = ({ RaEntry, RaSubTeam }: RunArcheryRow) => keyOf({ entry: RaEntry, sub: RaSubTeam })

/** Ianseo fills the places that nobody has reached yet with entries of this size. */
const FIRST_PLACEHOLDER = 4_000_000_000
const LAST_ENTRY = 4_294_967_295

export const isEmptySlot = (entry: number) => entry >= FIRST_PLACEHOLDER

export const placeholderOf = ({ pool, fromType, fromRank }: Slot): Entrant => ({
  entry: LAST_ENTRY - (pool * 1000 + fromType * 100 + fromRank),
  sub: 0,
})

const keysOf = (table: Table) => Object.keys(table).filter((name) => table[name]!.key)

/** What an event's race holds in one phase. */
export interface RaceRows {
  ranks: RunArcheryRankRow[]
  laps: RunArcheryRow[]
}

/** The rows of both lists that are not in the other: most are the very ones that were read. */
function changedRows<Row>(stored: readonly Row[], wanted: readonly Row[]): [stored: Row[], wanted: Row[]] {
  const [before, after] = [new Set(stored), new Set(wanted)]
  return [stored.filter((row) => !after.has(row)), wanted.filter((row) => !before.has(row))]
}

/** Writes what differs between the stored rows and the wanted ones. */
export function alignRace(stored: RaceRows, wanted: RaceRows): Statement[] {
  const [ranks, laps] = [changedRows(stored.ranks, wanted.ranks), changedRows(stored.laps, wanted.laps)]
  return [
    ...alignRows('RunArcheryRank', keysOf(RunArcheryRank), ...ranks),
    ...alignRows('RunArchery', keysOf(RunArchery), ...laps),
  ]
}

const NO_SLOT: Slot = { pool: 0, fromType: 0, fromRank: 0 }

/** Somebody who has not run yet. */
export const newRank = (race: RaceId, { entry, sub }: Entrant, slot: Slot = NO_SLOT): RunArcheryRankRow =>
  rowOf(RunArcheryRank, {
    RarTournament: race.tournamentId,
    RarTeam: race.team,
    RarEvent: race.event,
    RarPhase: race.phase,
    RarPool: slot.pool,
    RarEntry: entry,
    RarSubTeam: sub,
    RarFromType: slot.fromType,
    RarFromRank: slot.fromRank,
  })

/** The laps before anybody has run them; `runners` has who runs each. */
export const newLaps = (
  race: RaceId,
  { laps }: Pick<EventFormat, 'laps'>,
  { entry, sub }: Entrant,
  runners: (lap: number) => number,
  slot: Slot = NO_SLOT,
): RunArcheryRow[] =>
  Array.from({ length: laps }, (_, index) =>
    rowOf(RunArchery, {
      RaTournament: race.tournamentId,
      RaTeam: race.team,
      RaEvent: race.event,
      RaPhase: race.phase,
      RaPool: slot.pool,
      RaEntry: entry,
      RaSubTeam: sub,
      RaLap: index + 1,
      RaArcher: runners(index + 1),
      RaFromType: slot.fromType,
      RaFromRank: slot.fromRank,
    }),
  )

/** Whether something of a race is entered: a time, a shoot or a mark. */
export const hasResult = (rank: RunArcheryRankRow, laps: readonly RunArcheryRow[]) =>
  rank.RarTimeTotal > 0 ||
  rank.RarIrmType > 0 ||
  laps.some((lap) => lap.RaLapTime > 0 || lap.RaArrowsShot > 0 || lap.RaHits > 0 || lap.RaLoopDone > 0)

import { groupBy } from '../../collections'
import { PROVISIONAL } from '../../db/ids'
import type { RowValues } from '../../db/statements'
import type { Tables } from '../tournaments/tournament-state'

type Key = (row: RowValues) => unknown[]

interface People {
  table: string
  id: string
  /** By what the web's row is known, the surest first. An empty value tells nobody apart. */
  keys: readonly Key[]
}

/** The same archer may shoot in two sessions. */
const inSession: Key = ({ QuSession, EnDivision, EnClass }) => [QuSession, EnDivision, EnClass]

const PEOPLE: readonly People[] = [
  {
    table: 'Entries',
    id: 'EnId',
    keys: [
      (row) => [row.EnCode, ...inSession(row)],
      (row) => [row.EnCode, row.QuSession],
      (row) => [row.EnFirstName, row.EnName, ...inSession(row)],
    ],
  },
  { table: 'Countries', id: 'CoId', keys: [({ CoCode }) => [CoCode]] },
  {
    table: 'TournamentInvolved',
    id: 'TiId',
    keys: [
      ({ TiCode, TiType }) => [TiCode, TiType],
      ({ TiName, TiGivenName, TiType }) => [TiName, TiGivenName, TiType],
    ],
  },
]

const textOf = (value: unknown) =>
  String(value ?? '')
    .trim()
    .toLowerCase()

/** Nothing for a row without the first value, which says who it is. */
const keyOf = (key: Key) => (row: RowValues) => {
  const [name, ...others] = key(row).map(textOf)
  return name ? JSON.stringify([name, ...others]) : ''
}

function peopleIn(tables: Tables, table: string): RowValues[] {
  const rows = tables[table] ?? []
  if (table !== 'Entries') return rows
  const sessions = new Map((tables.Qualifications ?? []).map(({ QuId, QuSession }) => [Number(QuId), QuSession ?? 0]))
  return rows.map((row) => ({ ...row, QuSession: sessions.get(Number(row.EnId)) ?? 0 }))
}

/**
 * Who of those with a provisional id here is who on the web. Whoever has the same key as others is left alone, unless as
 * many are new on both sides: a score must reach nobody else.
 */
export function pairPeople(here: Tables, web: Tables, known: ReadonlyMap<number, number>): Map<number, number> {
  const pairs = new Map<number, number>()
  for (const { table, id, keys } of PEOPLE) {
    const idOf = (row: RowValues) => Number(row[id])
    const own = peopleIn(here, table)
    const taken = new Set([...own.map(idOf), ...known.values()])
    let waiting = own.filter((row) => idOf(row) > PROVISIONAL && !known.has(idOf(row)))
    let candidates = waiting.length ? peopleIn(web, table).filter((row) => !taken.has(idOf(row))) : []
    for (const key of keys) {
      const found = groupBy(candidates, keyOf(key))
      for (const [name, rows] of groupBy(waiting, keyOf(key))) {
        const others = found.get(name)
        if (!name || others?.length !== rows.length) continue
        const ids = others.map(idOf).sort((a, b) => a - b)
        for (const [index, row] of rows.toSorted((a, b) => idOf(a) - idOf(b)).entries()) {
          pairs.set(idOf(row), ids[index]!)
        }
      }
      const given = new Set(pairs.values())
      waiting = waiting.filter((row) => !pairs.has(idOf(row)))
      candidates = candidates.filter((row) => !given.has(idOf(row)))
    }
  }
  return pairs
}

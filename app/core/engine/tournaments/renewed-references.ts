import type { SqlValue } from '../../db/database'
import type { RowValues } from '../../db/statements'
import { isRecord } from '../../records'
import { tournamentReferences } from './tournament-references'

/** The ids that people and clubs have got elsewhere, by those that they had. */
export type NewIds = Record<'entry' | 'country' | 'involved', Map<number, number>>

/** From here on, ids stand for places in a Run Archery final that nobody has reached yet. */
const FREE_PLACES = 4_000_000_000

/** The new id; 0 for somebody who has not come along. */
export function renewedId(ids: ReadonlyMap<number, number>, value: unknown): number {
  const id = Number(value)
  return id >= FREE_PLACES ? id : (id && ids.get(id)) || 0
}

/** Archers' ids in lists and objects. */
function renewedList(ids: ReadonlyMap<number, number>, value: unknown): unknown {
  if (Array.isArray(value)) return value.map((item) => renewedList(ids, item))
  if (!isRecord(value)) return renewedId(ids, value)
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, renewedList(ids, item)]))
}

/** A text that holds no list stays as it is. */
function renewedJson(ids: ReadonlyMap<number, number>, text: SqlValue): SqlValue {
  try {
    const list: unknown = JSON.parse(String(text))
    return isRecord(list) ? JSON.stringify(renewedList(ids, list)) : text
  } catch {
    return text
  }
}

/** The row with the new ids of all whom it names. */
export function renewReferences(table: string, row: RowValues, ids: NewIds): RowValues {
  const renewed = { ...row }
  for (const kind of ['entry', 'country', 'involved'] as const) {
    for (const column of tournamentReferences[kind][table] ?? []) {
      if (column in row) renewed[column] = renewedId(ids[kind], row[column])
    }
  }
  for (const column of tournamentReferences.entryList[table] ?? []) {
    if (row[column]) renewed[column] = renewedJson(ids.entry, row[column])
  }
  const [isTeam = '', member = ''] = tournamentReferences.teamOrEntry[table] ?? []
  if (member in row) renewed[member] = renewedId(Number(row[isTeam]) ? ids.country : ids.entry, row[member])
  return renewed
}

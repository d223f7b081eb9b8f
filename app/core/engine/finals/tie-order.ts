import type { Database } from '../../db/database'
import { recordOf } from '../../records'
import { decodeModuleParam, encodeModuleParam } from '../settings/module-params'
import { createSettingsStore } from '../settings/settings.store'

/** Where the order that the organiser gave tied archers waits for the draw: new ranks leave it alone. */
const orderName = (code: string) => `finals.order.${code}`
const ORDERS = 'MarwenFinals'

export async function readOrder(
  db: Database,
  tournamentId: number,
  code: string,
): Promise<ReadonlyMap<number, number>> {
  const values = await createSettingsStore(db, ORDERS, tournamentId).getAllSettings()
  const order = recordOf(decodeModuleParam(values[orderName(code)] ?? ''))
  return new Map(Object.entries(order).map(([id, place]) => [Number(id), Number(place)]))
}

/** Tied archers in the order that was decided; whoever has no place in it comes last. */
export const inOrder = (ids: readonly number[], order: ReadonlyMap<number, number>) => {
  const placeOf = (id: number) => order.get(id) || Number.POSITIVE_INFINITY
  return ids.toSorted((a, b) => (placeOf(a) === placeOf(b) ? a - b : placeOf(a) - placeOf(b)))
}

export const keepOrder = (db: Database, tournamentId: number, code: string, order: ReadonlyMap<number, number>) =>
  createSettingsStore(db, ORDERS, tournamentId).setSetting(
    orderName(code),
    encodeModuleParam(Object.fromEntries(order)),
  )

import type { Database } from '../../db/database'
import { parametersOf } from '../settings/parameters'

/** Where the order that the organiser gave tied archers waits for the draw: new ranks leave it alone. */
const orderName = (code: string) => `finals.order.${code}`
const parameters = (db: Database, tournamentId: number) => parametersOf(db, 'MarwenFinals', tournamentId)

export async function readOrder(
  db: Database,
  tournamentId: number,
  code: string,
): Promise<ReadonlyMap<number, number>> {
  const { map } = await parameters(db, tournamentId).read()
  return new Map(Object.entries(map(orderName(code))).map(([id, place]) => [Number(id), Number(place)]))
}

/** Tied archers in the order that was decided; whoever has no place in it comes last. */
export const inOrder = (ids: readonly number[], order: ReadonlyMap<number, number>) => {
  const placeOf = (id: number) => order.get(id) || Number.POSITIVE_INFINITY
  return ids.toSorted((a, b) => (placeOf(a) === placeOf(b) ? a - b : placeOf(a) - placeOf(b)))
}

export const keepOrder = (db: Database, tournamentId: number, code: string, order: ReadonlyMap<number, number>) =>
  db.transaction([parameters(db, tournamentId).set(orderName(code), Object.fromEntries(order))])

import { inSlices } from './collections'

/** Nobody notices how long so many take. */
export const AT_ONCE = 200

/** Between portions of long work, a server answers others. A page has nobody else to answer, and goes on. */
export const othersTurn = async () => {
  if ('setImmediate' in globalThis) await new Promise(setImmediate)
}

/** Works on many items in their order; others get their turn in between. */
export async function inTurns<Item, Result>(items: readonly Item[], work: (item: Item) => Result): Promise<Result[]> {
  const results: Result[][] = []
  for (const some of inSlices(items, AT_ONCE)) {
    if (results.length) await othersTurn()
    results.push(some.map((item) => work(item)))
  }
  return results.flat()
}

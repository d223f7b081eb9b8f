/** Nobody notices how long so many take. */
export const AT_ONCE = 200

/** Between portions of long work, a server answers others. A page has nobody else to answer, and goes on. */
export const othersTurn = async () => {
  if ('setImmediate' in globalThis) await new Promise(setImmediate)
}

/** Nor does anybody notice a wait of so many milliseconds. */
const LONGEST_TURN = 20

/** Works on many items in their order; others get their turn in between. */
export async function inTurns<Item, Result>(items: Iterable<Item>, work: (item: Item) => Result): Promise<Result[]> {
  const results: Result[] = []
  let begun = performance.now()
  let left = AT_ONCE
  for (const item of items) {
    if (!left || performance.now() - begun > LONGEST_TURN) {
      await othersTurn()
      begun = performance.now()
      left = AT_ONCE
    }
    results.push(work(item))
    left--
  }
  return results
}

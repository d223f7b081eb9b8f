/*
 * Makes sample archers by arithmetic on their number, without chance, so an index yields the same
 * archer however many are asked for.
 */
import { CLUBS, FAMILY_NAMES, MEN, TOWNS, WOMEN } from './french-names'

export interface SampleArcher {
  id: number
  name: string
  club: string
  category: string
  licence: string
  session: number
  target: string
  state: 'present' | 'toPay' | 'withdrawn'
  score: number
  tens: number
}

/**
 * The last letter matters: F draws the given name from WOMEN, anything else from MEN.
 */
const CATEGORIES = ['CL S1F', 'CL S1H', 'CL S2F', 'CL S2H', 'CL U18F', 'CL U18H']
const PLACES = 125

/** Spreads neighbouring numbers over a list; the same archers come at each start. */
const pick = <Item>(items: readonly Item[], seed: number) => items[(seed * 7919 + (seed >> 3) * 104729) % items.length]!

export const createArchers = (count: number): SampleArcher[] =>
  Array.from({ length: count }, (_, index) => {
    const id = index + 1
    const category = pick(CATEGORIES, id)
    const givenName = pick(category.endsWith('F') ? WOMEN : MEN, id * 3)
    // A session holds 125 × 4 = 500 places: index 499 gets target 125D in session 1, and index 500
    // starts again at 1A in session 2.
    const place = index % (PLACES * 4)
    // Divisibility by 11 is tested before 7, so id 77 is withdrawn and not toPay.
    return {
      id,
      name: `${pick(FAMILY_NAMES, id * 5)} ${givenName}`,
      club: pick(CLUBS, id >> 2) + pick(TOWNS, id >> 2),
      category,
      licence: `${String(100_000 + ((id * 7919) % 900_000)).padStart(7, '0')}${'ABCDEFGHJK'[id % 10]}`,
      session: 1 + Math.floor(index / (PLACES * 4)),
      target: `${Math.floor(place / 4) + 1}${'ABCD'[place % 4]}`,
      state: id % 11 ? (id % 7 ? 'present' : 'toPay') : 'withdrawn',
      score: 420 + ((id * 7919) % 260),
      tens: (id * 31) % 37,
    }
  })

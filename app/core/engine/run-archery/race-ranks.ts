import { groupBy } from '../../collections'

/** Why somebody is out of the ranking. Code 5 marks a result and leaves it its rank. */
export const IRM = { none: 0, dnf: 7, dns: 10, dsq: 15, dqb: 20 } as const

/** The ranks that Ianseo gives to those who are out of the ranking. */
export const IRM_RANK: Readonly<Record<number, number>> = { 7: 29_999, 10: 30_000, 15: 31_000, 20: 32_000 }

/** Whether a rank is a place: 0 stands for none yet. */
export const isPlace = (rank: number) => rank > 0 && rank < IRM_RANK[IRM.dnf]!

interface Ranked {
  /** Any text of its own. */
  key: string
  pool: number | string
  lapsDone: number
  /** Seconds. */
  final: number
  irm: number
  /** Among equals. */
  order?: number
}

const byResult = (one: Ranked, other: Ranked) =>
  other.lapsDone - one.lapsDone || one.final - other.final || (one.order ?? 0) - (other.order ?? 0)

/** The ranks of a phase, each pool by itself: whoever has run more laps stands first, then the quicker one. */
export function rankRace(items: readonly Ranked[]): Map<string, number> {
  const ranks = new Map(items.map(({ key, irm }) => [key, IRM_RANK[irm] ?? 0]))
  const ranked = items.filter(({ irm, final }) => !IRM_RANK[irm] && final > 0)
  for (const pool of groupBy(ranked, (item) => item.pool).values()) {
    let [place, before]: [number, Ranked | undefined] = [0, undefined]
    for (const [index, item] of pool.toSorted(byResult).entries()) {
      if (item.lapsDone !== before?.lapsDone || item.final !== before.final) place = index + 1
      ranks.set(item.key, place)
      before = item
    }
  }
  return ranks
}

import { rowOf } from '../../app/core/db/rows'
import { Entries } from '../../app/core/db/schema/participants'
import { Qualifications } from '../../app/core/db/schema/qualification'
import type { Distance } from '../../app/core/engine/ranking/distances'
import { type RankingEntry, sumTotals } from '../../app/core/engine/ranking/ranking'

/** What was shot at one distance: score, golds, X/9 and arrows. */
export type Shot = readonly [score: number, gold?: number, xnine?: number, hits?: number]

/** An archer as the rankings read him: of one class and club, entered everywhere, with what he shot at each distance. */
export function archer(EnId: number, distances: readonly Shot[], values: Partial<RankingEntry> = {}): RankingEntry {
  const shots = distances.map(([score, gold = 0, xnine = 0, hits = 36]) => ({ score, gold, xnine, hits }))
  const columns = (prefix: 'Qu' | `QuD${Distance}`, { score, gold, xnine, hits } = sumTotals(shots)) => ({
    [`${prefix}Score`]: score,
    [`${prefix}Gold`]: gold,
    [`${prefix}Xnine`]: xnine,
    [`${prefix}Hits`]: hits,
  })
  return {
    ...rowOf(Entries, { EnId, EnDivision: 'CL', EnClass: 'S1H', EnCountry: 1 }),
    ...rowOf(Qualifications, { QuId: EnId, ...columns('Qu') }),
    ...Object.assign({}, ...shots.map((shot, index) => columns(`QuD${(index + 1) as Distance}`, shot))),
    IrmShowRank: 1,
    ...values,
  }
}

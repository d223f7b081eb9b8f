import { groupBy } from '../../collections'
import { folded } from '../../db/folded'
import type { QualificationsRow } from '../../db/schema'
import { DISTANCES, type Distance } from './distances'
import { categoryOf, hasShot, type RankingEntry, rankRows, scoreFields } from './ranking'

/** The ranks of an entry within its division and class, 0 where it has none. */
export type QualificationRanks = Pick<QualificationsRow, 'QuClRank' | 'QuSubClassRank' | 'QuTie' | `QuD${Distance}Rank`>

const UNRANKED: QualificationRanks = {
  QuClRank: 0,
  QuSubClassRank: 0,
  QuTie: 0,
  QuD1Rank: 0,
  QuD2Rank: 0,
  QuD3Rank: 0,
  QuD4Rank: 0,
  QuD5Rank: 0,
  QuD6Rank: 0,
  QuD7Rank: 0,
  QuD8Rank: 0,
}

const takesPart = (entry: RankingEntry) =>
  entry.EnAthlete === 1 && entry.EnStatus <= 1 && entry.EnIndClEvent === 1 && entry.IrmShowRank === 1

/**
 * The ranks of all entries by their ids, as the database keeps them: Ianseo, leagues and the placement by rank read them.
 * What people see goes by `shownRanking`.
 */
export function rankDivClass(entries: readonly RankingEntry[]): Map<number, QualificationRanks> {
  const results = new Map(entries.map((entry) => [entry.EnId, { ...UNRANKED }]))
  const categories = groupBy(entries.filter(takesPart), (entry) => categoryOf(entry.EnDivision, entry.EnClass))
  for (const category of categories.values()) {
    for (const { id, rank, isShared } of rankRows(category.map((entry) => scoreFields(entry)).filter(hasShot))) {
      const result = results.get(id)!
      result.QuClRank = rank
      result.QuTie = Number(isShared)
    }
    for (const distance of DISTANCES) {
      const scored = category.map((entry) => scoreFields(entry, distance)).filter(({ score }) => score)
      for (const { id, rank } of rankRows(scored)) results.get(id)![`QuD${distance}Rank`] = rank
    }
    const scored = category.filter((entry) => entry.EnSubClass.trim() && entry.QuScore)
    for (const subClass of groupBy(scored, (entry) => folded(entry.EnSubClass)).values()) {
      const rows = subClass.map((entry) => scoreFields(entry))
      for (const { id, rank } of rankRows(rows)) results.get(id)!.QuSubClassRank = rank
    }
  }
  return results
}

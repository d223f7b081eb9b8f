/*
 * Ranks archers within their division and class: by the whole round, by single distances, and by
 * subclass. Everybody starts with zeros, and the groups then write over them. Who does not take
 * part keeps his zeros and pushes nobody else down, as he is left out before the grouping.
 */
import { groupBy } from '../collections'
import type { QualificationsRow } from '../db/schema'
import { categoryOf, DISTANCES, type Distance, hasShot, type RankingEntry, rankRows, scoreFields } from './ranking'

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

/** Ranks those of a group who have shot at one distance, or at all (0). */
const rankGroup = (group: readonly RankingEntry[], distance: Distance | 0 = 0) =>
  rankRows(group.map((entry) => ({ ...scoreFields(entry, distance), id: entry.EnId })).filter(hasShot))

/** The ranks of all entries by their ids. */
export function qualificationRanks(entries: readonly RankingEntry[]): Map<number, QualificationRanks> {
  // A copy for each entry, since the ranks are written into it. A shared object would show the
  // same ranks for everybody.
  const results = new Map(entries.map((entry) => [entry.EnId, { ...UNRANKED }]))
  const categories = groupBy(entries.filter(takesPart), (entry) => categoryOf(entry.EnDivision, entry.EnClass))
  for (const category of categories.values()) {
    for (const { id, rank, isShared } of rankGroup(category)) {
      // QuTie becomes 1 for those who share their rank, and 0 for the others.
      Object.assign(results.get(id)!, { QuClRank: rank, QuTie: Number(isShared) })
    }
    for (const distance of DISTANCES) {
      for (const { id, score, rank } of rankGroup(category, distance)) {
        // With a score of 0 at this distance the rank stays 0.
        if (score) results.get(id)![`QuD${distance}Rank`] = rank
      }
    }
    // Needs a subclass that is not blank and a total above 0.
    const subClasses = groupBy(
      category.filter((entry) => entry.EnSubClass.trim() && entry.QuScore),
      (entry) => entry.EnSubClass,
    )
    for (const subClass of subClasses.values()) {
      for (const { id, rank } of rankGroup(subClass)) results.get(id)!.QuSubClassRank = rank
    }
  }
  return results
}

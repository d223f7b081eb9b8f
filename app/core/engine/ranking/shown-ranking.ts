import { groupBy } from '../../collections'
import type { EntriesRow, QualificationsRow } from '../../db/schema'
import { byPoints, byScore, categoryOf, competitionRanks, hasShot, type Scored } from './ranking'

type ShownEntry = Pick<
  EntriesRow,
  'EnId' | 'EnDivision' | 'EnClass' | 'EnFirstName' | 'EnStatus' | 'EnIndClEvent' | 'EnIndFEvent'
> &
  Pick<QualificationsRow, 'QuScore' | 'QuGold' | 'QuXnine' | 'QuHits' | 'QuArrow'> & {
    /** 0 for an archer whose mark of an invalid result leaves him without a rank. */
    IrmShowRank: number
    /** His place once the bracket is drawn, 0 before. */
    settledRank: number
  }

export interface ShownRank<Entry> {
  entry: Entry
  /** 0 for whoever has not shot yet, or has no rank for good. */
  rank: number
}

export interface ShownCategory<Entry> {
  division: string
  archerClass: string
  ranking: ShownRank<Entry>[]
  /** Further attempts of archers, which lead to no final, in the same order. */
  others: Entry[]
}

/** At a Beursault, the honours come before the points. */
const scoredOf = (entry: ShownEntry, countsHonours: boolean): Scored => ({
  score: entry.QuScore,
  gold: entry.QuGold,
  xnine: entry.QuXnine,
  honours: countsHonours ? entry.QuArrow : 0,
})

/** Whoever may not shoot any more has no place, unless a drawn bracket has settled it. */
const mayHaveRank = ({ IrmShowRank, EnStatus, settledRank }: ShownEntry) =>
  IrmShowRank === 1 && (EnStatus <= 1 || settledRank > 0)

type Row = Scored & { entry: ShownEntry }
const byPlace = (a: Row, b: Row) => byPoints(a, b) || a.entry.settledRank - b.entry.settledRank || byScore(a, b)

/** Best first, equal ones by name; behind them who is still to shoot, and last who has no rank for good. */
function rankEntries<Entry extends ShownEntry>(entries: readonly Entry[], countsHonours: boolean): ShownRank<Entry>[] {
  const rows = entries.map((entry) => ({ entry, ...scoredOf(entry, countsHonours) }))
  // A shoot-off for the bracket counts more than golds; it has separated all or nobody.
  const isSettled = rows.every(
    ({ entry, score }) => entry.settledRank || !mayHaveRank(entry) || !hasShot({ score, hits: entry.QuHits }),
  )
  const compare = isSettled ? byPlace : byScore
  rows.sort((a, b) => compare(a, b) || a.entry.EnFirstName.localeCompare(b.entry.EnFirstName))
  const placed = rows.filter(({ entry }) => mayHaveRank(entry))
  const [ranked, waiting] = [true, false].map((isRanked) =>
    placed.filter(({ entry, score }) => hasShot({ score, hits: entry.QuHits }) === isRanked),
  ) as [typeof rows, typeof rows]
  const ranks = competitionRanks(ranked, (row, previous) => compare(row, previous) === 0)
  const unplaced = rows.filter(({ entry }) => !mayHaveRank(entry))
  return [...ranked, ...waiting, ...unplaced].map(({ entry }, index) => ({ entry, rank: ranks[index] ?? 0 }))
}

/** Whether an archer shoots for his category's ranking; whoever has left the finals keeps the place that a draw settled. */
const countsIn = ({ EnIndFEvent, settledRank }: ShownEntry) => EnIndFEvent === 1 || settledRank > 0

/**
 * The archers of each category by what is entered so far, in the order in which the categories come: what screens and
 * papers show. What the database keeps comes from `rankDivClass`.
 */
export function shownRanking<Entry extends ShownEntry>(
  entries: readonly Entry[],
  countsHonours = false,
): ShownCategory<Entry>[] {
  const ranked = entries.filter(({ EnIndClEvent }) => EnIndClEvent)
  const categories = groupBy(ranked, ({ EnDivision, EnClass }) => categoryOf(EnDivision, EnClass))
  return [...categories.values()].map((members) => ({
    division: members[0]!.EnDivision,
    archerClass: members[0]!.EnClass,
    ranking: rankEntries(members.filter(countsIn), countsHonours),
    others: rankEntries(
      members.filter((entry) => !countsIn(entry)),
      countsHonours,
    ).map(({ entry }) => entry),
  }))
}

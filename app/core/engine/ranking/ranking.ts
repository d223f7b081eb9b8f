import { sum } from '../../collections'
import { folded } from '../../db/folded'
import type { EntriesRow, EventsRow, QualificationsRow } from '../../db/schema'
import { DISTANCES, type Distance } from './distances'

/** What ranks an archer or a team, in this order. */
export interface Scored {
  /** The arrows in the scoring zones, where these rank before the points. */
  honours?: number
  score: number
  gold: number
  xnine: number
}
export interface Totals extends Scored {
  hits: number
}

/** An entry with its qualification, as the rankings read it. */
export type RankingEntry = Pick<
  EntriesRow,
  | 'EnId'
  | 'EnDivision'
  | 'EnClass'
  | 'EnSubClass'
  | 'EnAthlete'
  | 'EnStatus'
  | 'EnIndClEvent'
  | 'EnIndFEvent'
  | 'EnTeamFEvent'
  | 'EnTeamMixEvent'
  | 'EnCountry'
  | 'EnCountry2'
  | 'EnCountry3'
  | 'EnSubTeam'
> &
  Pick<QualificationsRow, 'QuIrmType' | `Qu${'' | `D${Distance}`}${'Score' | 'Gold' | 'Xnine' | 'Hits'}`> & {
    /** The arrows that rank before the points at a Beursault, 0 elsewhere. */
    honours?: number
    /** 0 for an archer whose invalid-result mark leaves him without a rank. */
    IrmShowRank: number
  }

/** One text for a division and class, however an import wrote their codes: Ianseo finds them all the same. */
export const categoryOf = (division: string, archerClass: string) => folded(`${division.trim()}|${archerClass}`)

const columnsOf = <Prefix extends 'Qu' | `QuD${Distance}`>(prefix: Prefix) =>
  ({ score: `${prefix}Score`, gold: `${prefix}Gold`, xnine: `${prefix}Xnine`, hits: `${prefix}Hits` }) as const

const COLUMNS = [columnsOf('Qu'), ...DISTANCES.map((distance) => columnsOf(`QuD${distance}`))]

/** The archer's result at one distance, or in the whole qualification (0), under the id of the entry. */
export function scoreFields(entry: RankingEntry, distance: Distance | 0 = 0): Totals & { id: number } {
  const { score, gold, xnine, hits } = COLUMNS[distance]!
  const { EnId: id, honours } = entry
  return { id, honours, score: entry[score], gold: entry[gold], xnine: entry[xnine], hits: entry[hits] }
}

export const hasShot = ({ score, hits }: Pick<Totals, 'score' | 'hits'>) => score !== 0 || hits !== 0

export const sumTotals = (results: readonly Totals[]): Totals => ({
  score: sum(results.map(({ score }) => score)),
  gold: sum(results.map(({ gold }) => gold)),
  xnine: sum(results.map(({ xnine }) => xnine)),
  hits: sum(results.map(({ hits }) => hits)),
})

/** The result over the distances that the event counts: its first ones, and of these the best. */
export function lockedTotals(
  entry: RankingEntry,
  { EvLockResults, EvQualBestOfDistances }: Pick<EventsRow, 'EvLockResults' | 'EvQualBestOfDistances'>,
): Totals {
  if (!EvLockResults && !EvQualBestOfDistances) return scoreFields(entry)
  const shot = DISTANCES.slice(0, EvLockResults || DISTANCES.length).map((distance) => scoreFields(entry, distance))
  return sumTotals(EvQualBestOfDistances ? shot.toSorted(byScore).slice(0, EvQualBestOfDistances) : shot)
}

/** The result per arrow, to three decimals; rounded on whole numbers, since 1.0005 has no exact binary form. */
export function averages({ score, gold, xnine, hits }: Totals): Scored {
  const average = (value: number) => (hits ? Math.floor((2000 * value + hits) / (2 * hits)) / 1000 : 0)
  return { score: average(score), gold: average(gold), xnine: average(xnine) }
}

export const byPoints = (a: Scored, b: Scored) => (b.honours ?? 0) - (a.honours ?? 0) || b.score - a.score

export const byScore = (a: Scored, b: Scored) => byPoints(a, b) || b.gold - a.gold || b.xnine - a.xnine

const isTied = (row: Scored, previous: Scored) => byScore(row, previous) === 0

/** Best first; full ties stand in the order of their ids, the same at every run. */
export const sortRows = <Row extends Scored & { id: number }>(rows: readonly Row[]) =>
  rows.toSorted((a, b) => byScore(a, b) || a.id - b.id)

interface Rankable extends Scored {
  id: number
  /** The mark of an invalid result, such as DNF; whoever has one stands behind all others, whatever he scored. */
  irm?: number
}

/** The rank of each ordered row: its position, or the previous row's rank where the two are tied (1, 2, 2, 4). */
export function competitionRanks<Row>(ordered: readonly Row[], tied: (row: Row, previous: Row) => boolean): number[] {
  let rank = 1
  return ordered.map((row, index) => {
    if (index && !tied(row, ordered[index - 1]!)) rank = index + 1
    return rank
  })
}

/** The ids of the rows, best first, each with its rank and whether another row shares it. */
export function rankRows(rows: readonly Rankable[]) {
  const marked = rows.filter(({ irm }) => irm)
  const ordered = marked.length ? [...sortRows(rows.filter(({ irm }) => !irm)), ...sortRows(marked)] : sortRows(rows)
  const ranks = competitionRanks(ordered, (row, previous) =>
    row.irm || previous.irm ? row.irm === previous.irm : isTied(row, previous),
  )
  return ordered.map(({ id }, index) => {
    const rank = ranks[index]!
    return { id, rank, isShared: rank === ranks[index - 1] || rank === ranks[index + 1] }
  })
}

/** The places of a qualification that lead into an event's bracket. */
export interface BracketPlaces {
  first: number
  qualified: number
  /** The best ones go straight to a later round. */
  saved: number
}

export interface Placing {
  rank: number
  /**
   * The rank where a shoot-off decides who gets the last place of the bracket, or the last one that skips a round;
   * minus the rank elsewhere in the bracket; 0 outside it.
   */
  so: number
}

/** Ranks ordered rows for a bracket, or for good where none follows. */
export function rankForBracket(ordered: readonly Scored[], bracket?: BracketPlaces): Placing[] {
  if (!bracket) return competitionRanks(ordered, isTied).map((rank) => ({ rank, so: 0 }))

  const { first, qualified, saved } = bracket
  const last = first + qualified - 1
  const shootOffs = (saved ? [first + saved - 1, last] : [last])
    .filter((place) => ordered[place] && ordered[place - 1] && byPoints(ordered[place], ordered[place - 1]!) === 0)
    .map((place) => ordered[place]!)
  const isShootOff = (row: Scored) => shootOffs.some((tied) => byPoints(row, tied) === 0)
  const ranks = competitionRanks(ordered, (row, previous) =>
    isShootOff(row) ? byPoints(row, previous) === 0 : isTied(row, previous),
  )
  const firstRank = ranks[first - 1] ?? 0
  return ranks.map((rank, index) => {
    if (rank > last) return { rank, so: 0 }
    if (isShootOff(ordered[index]!)) return { rank, so: rank }
    return { rank, so: rank < firstRank ? 0 : -rank }
  })
}

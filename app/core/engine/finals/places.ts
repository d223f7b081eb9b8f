import { losesRank } from '../ranking/irm'

/** An archer or a team of an event, with what its places come from. */
export interface Ranked {
  /** In the qualification; once the bracket is drawn, the seed. */
  rank: number
  /** What the matches gave; 0 for whoever is still in them. */
  finalRank: number
  /** Ianseo's codes of an invalid result: in the qualification, and in the finals as a whole. */
  irm: number
  irmFinal: number
  /** Whether the event has lost this one. The next ranking before a draw leaves him out. */
  withdrawn?: boolean
}

export interface Places {
  /** In the qualification; 0 for none. */
  place: number
  /** At the end; 0 for none, and for none yet. */
  finalRank: number
}

/**
 * The rank of each without those who are out, behind whom all others move up. Whoever is still in the matches ends before
 * a rank that leaves room for all of them.
 */
function closeRanks<Row>(
  rows: readonly Row[],
  rankOf: (row: Row) => number,
  isOut: (row: Row) => boolean,
  stillIn: readonly Row[] = [],
): (row: Row) => number {
  if (!rows.some(isOut)) return rankOf
  return (row) => {
    const rank = rankOf(row)
    if (!rank || isOut(row)) return 0
    const ahead = rows.filter((other) => rankOf(other) && rankOf(other) < rank)
    const hasRoom = ahead.length + stillIn.length < rank
    return rank - [...ahead, ...(hasRoom ? stillIn : [])].filter(isOut).length
  }
}

/**
 * Gives the archers or the teams of an event their places, as all that shows any names them. Whoever did not start or
 * was disqualified has none; by the status of a match, somebody loses no more than that match. Whoever withdraws keeps
 * the place that a draw has given him.
 */
export function withPlaces<Row extends Ranked>(rows: readonly Row[], isDrawn: boolean): (Row & Places)[] {
  const isOut = ({ irm, withdrawn }: Ranked) => losesRank(irm) || (withdrawn === true && !isDrawn)
  const isOutAtEnd = (row: Ranked) => isOut(row) || losesRank(row.irmFinal)
  const placeOf = closeRanks(rows, ({ rank }) => rank, isOut)
  const stillIn = rows.filter(({ rank, finalRank }) => rank && !finalRank)
  const finalRankOf = closeRanks(rows, ({ finalRank }) => finalRank, isOutAtEnd, stillIn)
  return rows.map((row) => ({ ...row, place: placeOf(row), finalRank: finalRankOf(row) }))
}

import type { IndividualsRow } from '../../db/schema'

/**
 * The archers of drawn brackets with their places in the qualification, where a shoot-off may have separated equal ones.
 * Each ? stands for the competition. Of an archer's events, the one with the fewest categories comes last.
 */
export const SETTLED_RANKS = `
  SELECT IndId, IndRank FROM Individuals
    JOIN Events ON EvTournament = IndTournament AND EvCode = IndEvent AND EvTeamEvent = 0
  WHERE IndTournament = ? AND EvShootOff = 1 AND IndRank > 0
  ORDER BY (SELECT COUNT(*) FROM EventClass WHERE EcTournament = ? AND EcCode = IndEvent AND EcTeamEvent = 0) DESC`

export type SettledRank = Pick<IndividualsRow, 'IndId' | 'IndRank'>

/** The rows with the settled place of each archer, 0 for whoever has none. */
export function withSettledRanks<Row extends { EnId: number }>(rows: readonly Row[], settled: readonly SettledRank[]) {
  const ranks = new Map(settled.map(({ IndId, IndRank }) => [IndId, IndRank]))
  return rows.map((row) => Object.assign(row, { settledRank: ranks.get(row.EnId) ?? 0 }))
}

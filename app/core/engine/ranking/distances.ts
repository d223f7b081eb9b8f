export const DISTANCES = [1, 2, 3, 4, 5, 6, 7, 8] as const
export type Distance = (typeof DISTANCES)[number]

export type DistanceScores = { [Column in `QuD${Distance}Score`]?: number }

/** How many distances a competition has: those that it shoots, and any further one that somebody has a score of. */
export const countDistances = (count: number, scores: readonly DistanceScores[]) =>
  Math.max(count, DISTANCES.findLast((distance) => scores.some((row) => (row[`QuD${distance}Score`] ?? 0) > 0)) ?? 0)

/**
 * The planned distances that a competition shoots. Once it shoots fewer, the rows of the others stay for whoever goes back
 * to them; they count where something was shot.
 */
export function shotDistances<Row extends { DiDistance: number }>(
  planned: readonly Row[],
  count: number,
  scores: readonly DistanceScores[],
): Row[] {
  const last = countDistances(count, scores)
  return planned.filter(({ DiDistance }) => !count || DiDistance <= last)
}

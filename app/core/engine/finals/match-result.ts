import type { MatchFormat } from './match'
import type { EnteredSide } from './match-entry'

/** The final score of a match as it is typed from its signed card: set points, or totals. */
export interface MatchResult {
  scores: [string, string]
  /** The side that has won the shoot-off. */
  shootOff?: number
}

/** Why a result cannot be entered: a score is missing, no match ends so, or nobody has won. */
export type ResultLack = 'score' | 'possible' | 'shootOff'

/**
 * Whether a match can end with these set points or totals, those of a shoot-off included or not yet. `most` is what an
 * arrow can be worth.
 */
export function isPossible({ ends, arrows, winAt }: MatchFormat, most: number, scores: readonly number[]): boolean {
  const [winner, loser] = [Math.max(...scores), Math.min(...scores)]
  if (!winAt) return winner <= ends * arrows * most
  if (winner - loser <= 1) return loser === ends
  // Two points an end, and no further end once somebody has won.
  const shared = winner + loser
  return winner >= winAt && winner <= winAt + 1 && shared % 2 === 0 && shared <= 2 * ends
}

const isScore = (text: string) => /^\d{1,3}$/.test(text.trim())

/** Whether the score alone does not tell who has won. */
export const isLevel = ({ scores: [a, b] }: MatchResult) => isScore(a) && isScore(b) && Number(a) === Number(b)

interface Rules {
  format: MatchFormat
  /** What an arrow can be worth. */
  most: number
  /** Whether somebody retired or was disqualified, which ends a match at any score. */
  hasStatus: boolean
}

/** Both sides as they are entered, or what the result lacks. */
export function readResult(
  result: MatchResult,
  sides: readonly Pick<EnteredSide, 'matchNo' | 'athlete'>[],
  { format, most, hasStatus }: Rules,
): EnteredSide[] | ResultLack {
  const { scores, shootOff } = result
  if (!scores.every(isScore)) return 'score'
  const [a, b] = scores.map(Number) as [number, number]
  if (!hasStatus && !isPossible(format, most, [a, b])) return 'possible'
  if (isLevel(result) && shootOff === undefined) return 'shootOff'
  // In the set system a shoot-off is worth a point, and nothing else leaves a lead of one.
  const isOfSets = format.winAt > 0
  const winner = isLevel(result) ? shootOff : isOfSets && Math.abs(a - b) === 1 ? Number(b > a) : undefined
  return sides.map((side, index) => ({
    ...side,
    score: [a, b][index]! + Number(isOfSets && a === b && index === winner),
    tie: Number(index === winner),
  }))
}

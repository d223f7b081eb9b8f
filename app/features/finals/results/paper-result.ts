import { bothSides, type FinalsState, hasResult, type Match, WON_SHOOT_OFF } from '../../../core/engine/finals/bracket'
import { entryOf, type MatchEntry } from '../../../core/engine/finals/match-entry'
import { scoreOf } from '../../../core/ui/match/match-draft'

/** The final score of a match as it is typed from its score card. */
export interface PaperResult {
  scores: [string, string]
  /** The side that won the shoot-off. */
  shootOff?: number
  /** What stood there when somebody began to type. */
  was: MatchEntry
  /** Why it is not stored. */
  problem?: string
}

export function paperResult(state: FinalsState, match: Match): PaperResult {
  const winner = match.findIndex(({ FinTie }) => FinTie === WON_SHOOT_OFF)
  return {
    scores: bothSides(match, (side) => (hasResult(match) ? String(scoreOf(state, side)) : '')),
    ...(winner >= 0 && { shootOff: winner }),
    was: entryOf(state, match),
  }
}

const isScore = (text: string) => /^\d{1,3}$/.test(text.trim())

/** Whether the score alone does not tell who has won. */
export const isLevel = ({ scores: [a, b] }: PaperResult) => isScore(a) && isScore(b) && Number(a) === Number(b)

/** What is entered of it, confirmed by both sides; or what is missing. */
export function entryFor({ event }: FinalsState, match: Match, typed: PaperResult): MatchEntry | 'score' | 'shootOff' {
  const { scores, shootOff } = typed
  if (!scores.every(isScore)) return 'score'
  if (isLevel(typed) && shootOff === undefined) return 'shootOff'
  const [a, b] = scores.map(Number) as [number, number]
  const isOfSets = event.EvMatchMode === 1
  // In the set system a shoot-off is worth a point, and nothing else leaves a lead of one.
  const winner = isLevel(typed) ? shootOff : isOfSets && Math.abs(a - b) === 1 ? Number(b > a) : undefined
  return {
    mode: 'result',
    confirm: true,
    sides: match.map(({ FinMatchNo, FinAthlete }, side) => ({
      matchNo: FinMatchNo,
      athlete: FinAthlete,
      score: [a, b][side]! + Number(isOfSets && a === b && side === winner),
      tie: Number(side === winner),
    })),
  }
}

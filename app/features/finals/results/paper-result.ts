import { bothSides, type FinalsState, hasResult, type Match, WON_SHOOT_OFF } from '../../../core/engine/finals/bracket'
import { formatOf } from '../../../core/engine/finals/match'
import { entryOf, type MatchEntry } from '../../../core/engine/finals/match-entry'
import { type MatchResult, type ResultLack, readResult } from '../../../core/engine/finals/match-result'
import { scoreOf } from '../../../core/ui/match/match-draft'

/** The final score of a match, with what stood there when somebody began to type. */
export interface PaperResult extends MatchResult {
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

/** What is entered of it, confirmed by both sides; or what it lacks. `most` is what an arrow can be worth. */
export function entryFor(state: FinalsState, match: Match, typed: PaperResult, most: number): MatchEntry | ResultLack {
  const sides = readResult(
    typed,
    match.map(({ FinMatchNo, FinAthlete }) => ({ matchNo: FinMatchNo, athlete: FinAthlete })),
    { format: formatOf(state, match), most, hasStatus: match.some(({ FinIrmType }) => FinIrmType) },
  )
  return typeof sides === 'string' ? sides : { mode: 'result', confirm: true, sides }
}

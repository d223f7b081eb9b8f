import type { MatchDuel } from '../../core/engine/zedazire/match-duels'
import type { MatchScore } from '../../core/engine/zedazire/score-requests'

/** The final score of a match as it is typed: set points, or totals. */
export interface TypedResult {
  scores: [string, string]
  /** The side that has won the shoot-off. */
  shootOff?: number
  /** What was missing when somebody wanted to save it. */
  lacks?: 'score' | 'shootOff'
}

/** Fewer set points leave ends to be shot, and no shoot-off yet. */
const LEAST_TIED_SET_POINTS = 4

export const storedResult = ({ sides, scoreField, status }: MatchDuel): TypedResult => ({
  scores: [0, 1].map((side) => (status === 'pending' ? '' : String(sides[side]?.[scoreField] ?? ''))) as [
    string,
    string,
  ],
})

/** Whether only a shoot-off can tell who has won. */
export function isTied({ scores: [a, b] }: TypedResult, { scoreField }: MatchDuel): boolean {
  return a !== '' && Number(a) === Number(b) && (scoreField === 'score' || Number(a) >= LEAST_TIED_SET_POINTS)
}

/** The request that enters it, or what it lacks. */
export function resultRequest(
  typed: TypedResult,
  duel: MatchDuel,
): Omit<MatchScore, 'tournamentId'> | NonNullable<TypedResult['lacks']> {
  const { teamEvent, eventCode, pairBase, scoreField, sides } = duel
  if (!typed.scores.every((score) => /^\d{1,3}$/.test(score))) return 'score'
  if (isTied(typed, duel) && typed.shootOff === undefined) return 'shootOff'
  const winner = isTied(typed, duel) ? typed.shootOff : undefined
  // In the set system, a shoot-off is worth a point.
  const scoreOf = (side: number) => Number(typed.scores[side]) + Number(scoreField === 'setScore' && side === winner)
  return {
    ...{ teamEvent, eventCode, pairBase, confirm: true },
    sides: [0, 1].map((side) => ({ matchNo: pairBase + side, [scoreField]: scoreOf(side) })),
    ...(winner !== undefined && { shootoffWinnerMatchNo: pairBase + winner }),
    was: {
      mode: 'result',
      sides: sides.map(({ matchNo, tie, ...side }) => ({ matchNo, score: side[scoreField], tie })),
    },
  }
}

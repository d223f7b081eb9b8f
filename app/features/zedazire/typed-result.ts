import { type FinalResult, type ResultLack, readResult } from '../../core/engine/finals/final-result'
import type { MatchDuel } from '../../core/engine/zedazire/match-duels'
import type { MatchScore } from '../../core/engine/zedazire/score-requests'

/** The final score of a match, with what it lacked when somebody wanted to save it. */
export interface TypedResult extends FinalResult {
  lacks?: ResultLack
}

/** What an arrow can be worth on any face of a final: more is a slip. */
const MOST_POINTS = 11

export const storedResult = ({ sides, scoreField, status }: MatchDuel): TypedResult => {
  const scoreOf = (side: number) => (status === 'pending' ? '' : String(sides[side]?.[scoreField] ?? ''))
  return { scores: [scoreOf(0), scoreOf(1)] }
}

/** The request that enters it, or what it lacks. */
export function resultRequest(typed: TypedResult, duel: MatchDuel): Omit<MatchScore, 'tournamentId'> | ResultLack {
  const { teamEvent, eventCode, pairBase, scoreField, sides, format } = duel
  const entered = readResult(
    typed,
    [0, 1].map((side) => ({ matchNo: pairBase + side })),
    { format, most: MOST_POINTS, hasStatus: sides.some(({ irmType }) => irmType) },
  )
  if (typeof entered === 'string') return entered
  return {
    ...{ teamEvent, eventCode, pairBase, confirm: true, mode: 'result', sides: entered },
    was: {
      mode: 'result',
      sides: sides.map(({ matchNo, tie, ...side }) => ({ matchNo, score: side[scoreField], tie })),
    },
  }
}

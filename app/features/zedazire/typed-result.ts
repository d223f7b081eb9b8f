import type { MatchEntry } from '../../core/engine/finals/match-entry'
import { type MatchResult, type ResultLack, readResult } from '../../core/engine/finals/match-result'
import type { MatchDuel } from '../../core/engine/zedazire/match-duels'
import type { MatchScore } from '../../core/engine/zedazire/score-requests'
import { areAlike } from '../../core/records'

/** The final score of a match, with what it lacked when somebody wanted to save it. */
export interface TypedResult extends MatchResult {
  lacks?: ResultLack
  /** Those for whom it was typed. */
  standing?: ReturnType<typeof standingIn>
}

/** What an arrow can be worth on any face of a final: more is a slip. */
const MOST_POINTS = 11

export const storedResult = ({ sides, scoreField, status }: MatchDuel): TypedResult => {
  const scoreOf = (side: number) => (status === 'pending' ? '' : String(sides[side]?.[scoreField] ?? ''))
  return { scores: [scoreOf(0), scoreOf(1)] }
}

/** Those who stand in a match: what is said of it is said of nobody else. */
export const standingIn = ({ sides }: MatchDuel) => sides.map(({ matchNo, athlete }) => ({ matchNo, athlete }))

/** Whether those for whom it was typed still meet. */
export const isAbout = ({ standing }: TypedResult, duel: MatchDuel) => !standing || areAlike(standing, standingIn(duel))

/** The request that enters it, or what it lacks. */
export function resultRequest(
  typed: TypedResult,
  duel: MatchDuel,
): (Omit<MatchScore, 'tournamentId'> & MatchEntry) | ResultLack {
  const { teamEvent, eventCode, pairBase, scoreField, sides, format } = duel
  const hasStatus = sides.some(({ irmType }) => irmType)
  const entered = readResult(typed, standingIn(duel), { format, most: MOST_POINTS, hasStatus })
  if (typeof entered === 'string') return entered
  return {
    teamEvent,
    eventCode,
    pairBase,
    confirm: true,
    mode: 'result',
    sides: entered,
    was: {
      mode: 'result',
      sides: sides.map(({ matchNo, tie, ...side }) => ({ matchNo, score: side[scoreField], tie })),
    },
  }
}

import { type FinalsState, matchAt, opposite, phaseOf } from './bracket'
import { computeFinalRanks } from './final-ranks'
import { changeMatch, waysFrom } from './progression'

/** Somebody who went on from a match. */
interface Move {
  role: 'winner' | 'loser' | 'loser-child-event'
  /** The classification event that takes the loser. */
  eventCode?: string
  fromMatchNo: number
  toMatchNo: number
  /** Whether somebody else stood there before. */
  updated: boolean
}

export type Propagation =
  | { propagated: false; reason: 'final-or-no-next-phase' | 'winner-has-no-participant'; phase: number }
  | {
      propagated: true
      phase: number
      pairBase: number
      winnerMatchNo: number
      loserMatchNo: number
      nextMatchNo: number
      updates: Move[]
    }

/**
 * Gives a match to the side that somebody names, whatever its score, and tells who went where: field devices decide
 * matches by a rule of their own.
 */
export function propagateResult(state: FinalsState, matchNo: number, winnerMatchNo: number): Propagation {
  const match = matchAt(state, matchNo)
  const phase = phaseOf(matchNo)
  if (!match || phase < 2) return { propagated: false, reason: 'final-or-no-next-phase', phase }
  const winner = match.find(({ FinMatchNo }) => FinMatchNo === winnerMatchNo)
  if (!winner?.FinAthlete) return { propagated: false, reason: 'winner-has-no-participant', phase }

  const loserMatchNo = opposite(winnerMatchNo)
  const hasLoser = state.finals.get(loserMatchNo)!.FinAthlete !== 0
  const ways = waysFrom(state, match).map((way) => ({ ...way, before: way.slot.FinAthlete }))
  changeMatch(state, match, () => {
    for (const side of match) side.FinWinLose = side === winner ? 1 : 0
  })
  computeFinalRanks(state)
  const updates = ways
    .filter(({ takes }) => takes === 'winner' || hasLoser)
    .map(({ takes, slot, before, ...way }): Move => {
      const isBelow = way.state !== state
      return {
        role: isBelow ? 'loser-child-event' : takes,
        ...(isBelow && { eventCode: way.state.event.EvCode }),
        fromMatchNo: takes === 'winner' ? winnerMatchNo : loserMatchNo,
        toMatchNo: slot.FinMatchNo,
        updated: slot.FinAthlete !== before,
      }
    })
  const [{ FinMatchNo: pairBase }] = match
  const nextMatchNo = updates[0]!.toMatchNo
  return { propagated: true, phase, pairBase, winnerMatchNo, loserMatchNo, nextMatchNo, updates }
}

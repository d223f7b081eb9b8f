/*
 * Lays scores that wait to be saved over what was read, so that a phone shows them as if they were
 * stored. duelWith picks the scores of one match and, if it has the event's detail, plays them
 * into a bracket by bracketsWith and reads the sides and the winner from there. Neither function
 * changes what it is given.
 */
import { type FinalsState, matchAt, winnerOf } from '../../core/engine/finals/bracket'
import type { BracketDetail } from '../../core/engine/finals/bracket-detail'
import { type EnteredSide, enterMatch } from '../../core/engine/finals/match-entry'
import { shownBrackets } from '../../core/engine/finals/shown-brackets'
import type { DuelSide, MatchDuel } from '../../core/engine/zedazire/match-duels'
import type { MatchScore } from '../../core/engine/zedazire/score-requests'

// What a phone has still to save of matches, as it shows there already.

const sidesOf = ({ sides = [] }: MatchScore) => sides as readonly EnteredSide[]

/** The brackets of an event once these scores are stored. */
export function bracketsWith(detail: BracketDetail, scores: readonly MatchScore[]): ReadonlyMap<string, FinalsState> {
  // enterMatch writes into the bracket, so it works on a copy. Scores go in by their order in the
  // list, each on top of those before it.
  const shown = shownBrackets(structuredClone(detail))
  for (const score of scores) {
    // An individual and a team event may share a code, so a score counts only if its kind fits the
    // detail as well.
    const bracket = (score.teamEvent === 1) === detail.team && shown.get(score.eventCode!)
    if (bracket) enterMatch(bracket, score.pairBase!, { mode: score.mode, sides: sidesOf(score) })
  }
  return shown
}

/** A match once these scores are stored. Without its event, only a result tells what it comes to. */
export function duelWith(duel: MatchDuel, scores: readonly MatchScore[], detail?: BracketDetail): MatchDuel {
  const { eventCode, teamEvent, pairBase, scoreField } = duel
  const own = scores.filter(
    (score) => score.pairBase === pairBase && score.eventCode === eventCode && score.teamEvent === teamEvent,
  )
  const last = own.at(-1)
  if (!last) return duel
  const bracket = detail && bracketsWith(detail, own).get(eventCode)
  const match = bracket && matchAt(bracket, pairBase)
  // In a bracket the winner decides. Without one, a last request of mode 'result' counts as
  // decided, and another mode leaves the match in progress.
  const isDecided = match ? winnerOf(match) !== undefined : last.mode === 'result'
  const withSide = (side: DuelSide): DuelSide => {
    // Without a row, the last request fills the field that the match is scored by: with scoreField
    // 'setScore' and a score of 6, setScore becomes 6. The ?? lets a 0 through and keeps the old
    // value only where none was sent.
    const row = match?.find(({ FinMatchNo }) => FinMatchNo === side.matchNo)
    const { score, tie } = sidesOf(last).find(({ matchNo }) => matchNo === side.matchNo) ?? {}
    if (!row) return { ...side, [scoreField]: score ?? side[scoreField], tie: tie ?? side.tie }
    const { FinScore, FinSetScore, FinTie, FinWinLose, FinIrmType } = row
    return { ...side, score: FinScore, setScore: FinSetScore, tie: FinTie, winLose: FinWinLose, irmType: FinIrmType }
  }
  return { ...duel, sides: duel.sides.map(withSide), status: isDecided ? 'confirmed' : 'in_progress' }
}

import { losesRank } from '../ranking/irm'
import {
  BYE,
  type FinalsState,
  IRM,
  isIn,
  type Match,
  type MatchRow,
  matchAt,
  matchesOf,
  opposite,
  phaseOf,
  winnerOf,
  wonBy,
} from './bracket'
import { evaluateMatch, leaveOpen } from './match-winner'
import { valueFirstPhase } from './phases'

// Every slot beyond the first round of a draw has a source: a match whose winner or loser it takes. The first round of
// a classification event takes the losers of the event above, so that all its matches and theirs make one graph.

type Entrant = Pick<MatchRow, 'FinAthlete' | 'FinCoach'>

const NOBODY: Entrant = { FinAthlete: 0, FinCoach: 0 }

type Taken = 'winner' | 'loser'

interface Source {
  state: FinalsState
  match: Match
  takes: Taken
}

function sourceOf(state: FinalsState, matchNo: number): Source | undefined {
  const match = matchAt(state, matchNo < 4 ? 4 + 2 * (matchNo % 2) : 2 * matchNo)
  if (match) return { state, match, takes: phaseOf(matchNo) === 1 ? 'loser' : 'winner' }
  const above = state.above && matchAt(state.above, 2 * matchNo)
  return above && { state: state.above!, match: above, takes: 'loser' }
}

/** Whether the opponents of a match have changed places, so that each slot takes who comes from the other's source. */
function isSwapped(state: FinalsState, matchNo: number): boolean {
  const stands = (slot: number, source?: Source) =>
    source !== undefined && isIn(source.match, state.finals.get(slot)?.FinAthlete ?? 0)
  const other = opposite(matchNo)
  return stands(other, sourceOf(state, matchNo)) || stands(matchNo, sourceOf(state, other))
}

/** Whoever is disqualified shoots no further match. */
export const playsOn = ({ FinIrmType }: MatchRow) => FinIrmType < IRM.disqualified

/** Whether somebody may still come into an empty slot. */
export function isAwaited(state: FinalsState, matchNo: number): boolean {
  const source = sourceOf(state, isSwapped(state, matchNo) ? opposite(matchNo) : matchNo)
  if (!source || winnerOf(source.match)) return false
  const mayCome = (side: MatchRow) => !side.FinAthlete && isAwaited(source.state, side.FinMatchNo)
  const mayWin = (side: MatchRow) => mayCome(side) || (side.FinAthlete !== 0 && !side.FinIrmType)
  if (!source.match.some(mayWin)) return false
  // Only a match of two leaves a loser.
  return (
    source.takes === 'winner' || source.match.every((side) => mayCome(side) || (side.FinAthlete !== 0 && playsOn(side)))
  )
}

/** Whoever has retired goes on to no further match, but keeps the medal that nobody is left to shoot for. */
const mayWinAlone = ({ FinMatchNo, FinIrmType }: MatchRow) =>
  phaseOf(FinMatchNo) < 2 ? !losesRank(FinIrmType) : !FinIrmType

/** Finds the winner of a match from who stands in it and what was entered. */
export function decide(state: FinalsState, match: Match) {
  const [side, opponent] = match.filter(({ FinAthlete }) => FinAthlete)
  if (opponent) return evaluateMatch(state, match)
  leaveOpen(match)
  if (!side || !mayWinAlone(side) || isAwaited(state, opposite(side.FinMatchNo))) return
  side.FinWinLose = 1
  // Whoever had won a shoot-off against somebody who may come back keeps its mark.
  side.FinTie ||= BYE
}

/** A slot that takes somebody from a match. */
interface Way {
  state: FinalsState
  slot: MatchRow
  takes: Taken
  isSwapped: boolean
  /** Whether somebody of this match stands there. */
  isTaken: boolean
}

export function waysFrom(state: FinalsState, match: Match): Way[] {
  const [{ FinMatchNo }] = match
  const phase = phaseOf(FinMatchNo)
  const wayTo = (takes: Taken, state: FinalsState, matchNo: number): Way[] => {
    const swapped = isSwapped(state, matchNo)
    const slot = state.finals.get(swapped ? opposite(matchNo) : matchNo)
    return slot ? [{ state, slot, takes, isSwapped: swapped, isTaken: isIn(match, slot.FinAthlete) }] : []
  }
  const next = FinMatchNo / 2
  if (phase < 2) return []
  if (phase === 2) return [...wayTo('winner', state, next - 2), ...wayTo('loser', state, next)]
  const classification = state.below.filter(({ event }) => 2 * valueFirstPhase(event.EvFinalFirstPhase) === phase)
  return [...wayTo('winner', state, next), ...classification.flatMap((below) => wayTo('loser', below, next))]
}

/** Who goes on from a match that somebody has won. */
function goingOn(match: Match, takes: Taken): MatchRow | undefined {
  const winner = winnerOf(match)
  if (takes === 'winner') return winner
  return winner && match.find((side) => side !== winner && side.FinAthlete && playsOn(side))
}

/** Who stands in an empty slot as soon as somebody sends him on; of team matches, phones only enter the result. */
export function heldBack(state: FinalsState, matchNo: number): MatchRow | undefined {
  const source = sourceOf(state, isSwapped(state, matchNo) ? opposite(matchNo) : matchNo)
  return source && !state.finals.get(matchNo)?.FinAthlete ? goingOn(source.match, source.takes) : undefined
}

/** Whether somebody who goes on from a match still has to be sent. */
export const holdsBack = (state: FinalsState, match: Match) =>
  waysFrom(state, match).some(({ slot, takes }) => !slot.FinAthlete && goingOn(match, takes))

/** Whom a match sends on a way; nothing where whoever stands there came from elsewhere and stays. */
function entrantFor(way: Way, state: FinalsState, match: Match): Entrant | undefined {
  const entrant = goingOn(match, way.takes)
  if (entrant) return entrant
  if (!way.isTaken && way.slot.FinAthlete) return undefined
  // The places beyond the podium wait until a match that is open again is decided.
  const isOpen = !winnerOf(match) && match.some(({ FinIrmType }) => !FinIrmType)
  return isOpen && way.state !== state && isIn(match, way.slot.FinAthlete) ? way.slot : NOBODY
}

/**
 * Changes a match and brings all that follows from it up to date: its winner and its loser go on, and an open match
 * takes back whom it had sent. What was shot in later matches stands. Of a match that `isHeld`, nobody goes on yet; who
 * had, and would not any more, is taken back all the same.
 */
export function changeMatch(state: FinalsState, match: Match, change: () => void, isHeld = false) {
  // Who stands where tells the ways, and that may be about to change.
  const ways = waysFrom(state, match)
  change()
  for (const way of ways) {
    const entrant = entrantFor(way, state, match)
    if (!entrant) continue
    if (!isHeld) fill(way, entrant)
    else if (way.isTaken && entrant.FinAthlete !== way.slot.FinAthlete) fill(way, NOBODY)
  }
}

function fill({ state, slot, isSwapped }: Way, { FinAthlete, FinCoach }: Entrant) {
  const isSame = FinAthlete !== 0 && slot.FinAthlete === FinAthlete
  if (isSame && (!FinCoach || slot.FinCoach === FinCoach)) return
  const match = matchAt(state, slot.FinMatchNo)!
  // A judge may have ended it early, which its arrows do not tell.
  const isWon = wonBy(match) === 'shooting' && FinAthlete !== 0
  changeMatch(state, match, () => {
    Object.assign(slot, { FinAthlete, FinCoach })
    if (isSwapped && match.every((side) => !side.FinAthlete)) changePlaces(match)
    if (!isWon) decide(state, match)
  })
  if (FinAthlete) state.event.EvShootOff = 1
}

/** Once both have left, nobody could tell any more that they had changed places: what they shot changes back. */
function changePlaces([first, second]: Match) {
  const { FinMatchNo, ...shot } = first
  Object.assign(first, { ...second, FinMatchNo })
  Object.assign(second, shot)
}

/** Brings a whole round up to date: whoever stands alone in it, with no opponent to come, has a bye. */
export function move2NextPhase(state: FinalsState, phase: number) {
  for (const match of matchesOf(state, phase)) {
    if (match.some(({ FinAthlete }) => FinAthlete)) changeMatch(state, match, () => decide(state, match))
  }
}

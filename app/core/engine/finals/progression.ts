import {
  BYE,
  type FinalsState,
  hasBye,
  IRM,
  type Match,
  type MatchRow,
  matchAt,
  matchesOf,
  phaseOf,
  winnerOf,
} from './bracket'
import { clearFinalRank, computeFinalRanks } from './final-ranks'
import { award, evaluateMatch } from './match'

type Entrant = Pick<MatchRow, 'FinAthlete' | 'FinCoach'>

const NOBODY: Entrant = { FinAthlete: 0, FinCoach: 0 }

/** Whether this side may still win its match, if only through someone yet to come. */
const mayWin = (state: FinalsState, side: MatchRow) =>
  side.FinAthlete ? !side.FinIrmType : isAwaited(state, side.FinMatchNo)

/** Whether somebody may still come into an empty slot. */
function isAwaited(state: FinalsState, matchNo: number): boolean {
  const isFed = state.event.EvCodeParent !== ''
  // Only the main event knows whom it still sends; until it tells again, a bye given on its word holds.
  if (isFed && !state.awaited && winnerOf(matchAt(state, matchNo)!)) return false
  const source = matchAt(state, matchNo < 4 ? 4 + 2 * (matchNo % 2) : 2 * matchNo)
  if (!source) return state.awaited?.has(matchNo) ?? isFed
  // The bronze match takes a loser, and only a match of two leaves one.
  return phaseOf(matchNo) === 1
    ? source.every((side) => mayWin(state, side))
    : source.some((side) => mayWin(state, side))
}

/** Brings a match up to date after one of its slots was filled or emptied; what was shot in it stands. */
function settle(state: FinalsState, match: Match) {
  const [side, opponent] = match.filter(({ FinAthlete }) => FinAthlete)
  const empty = match.find(({ FinAthlete }) => !FinAthlete)
  const winner = winnerOf(match)
  const hadBye = hasBye(match)
  if (side && !opponent && mayWin(state, side) && !isAwaited(state, empty!.FinMatchNo)) award(match, side, BYE)
  else if (winner && !hadBye) award(match, winner, winner.FinTie)
  else {
    // An opponent has come after all.
    if (hadBye) for (const row of match) row.FinTie = 0
    evaluateMatch(state, match)
  }
  advance(state, match, winner)
}

/** Puts somebody, or nobody, into a slot of a later round, where the match may have been shot already. */
function fill(state: FinalsState, matchNo: number, { FinAthlete, FinCoach }: Entrant) {
  const match = matchAt(state, matchNo)
  const slot = match?.find(({ FinMatchNo }) => FinMatchNo === matchNo)
  if (!match || !slot || (FinAthlete && slot.FinAthlete === FinAthlete)) return
  slot.FinAthlete = FinAthlete
  slot.FinCoach = FinCoach
  settle(state, match)
}

/**
 * Sends the winner of a match to the next round and the loser of a semi-final to the bronze match, or takes them back.
 * Where the winner is not the `former` one, what both had reached since is void.
 */
export function advance(state: FinalsState, match: Match, former?: MatchRow) {
  const winner = winnerOf(match)
  if (winner !== former) for (const side of match) clearFinalRank(state, side.FinAthlete)
  const matchNo = match[0].FinMatchNo
  const phase = phaseOf(matchNo)
  if (phase < 2) return
  if (phase > 2) return fill(state, matchNo / 2, winner ?? NOBODY)
  const loser = winner && match.find((side) => side !== winner)
  fill(state, matchNo / 2 - 2, winner ?? NOBODY)
  fill(state, matchNo / 2, loser ?? NOBODY)
}

/** Brings a whole round up to date: whoever stands alone in it, with no opponent to come, has a bye. */
export function move2NextPhase(state: FinalsState, phase: number) {
  for (const match of matchesOf(state, phase)) if (match.some(({ FinAthlete }) => FinAthlete)) settle(state, match)
  computeFinalRanks(state, phase)
}

/** The losers of a round's decided matches, 0 for nobody, by the slot that they take in a classification event. */
export function losersOfPhase(state: FinalsState, phase: number): Map<number, number> {
  const losers = matchesOf(state, phase).flatMap((match) => {
    const winner = winnerOf(match)
    return winner ? match.filter((side) => side !== winner && side.FinIrmType !== IRM.disqualifiedForBehaviour) : []
  })
  return new Map(losers.map(({ FinMatchNo, FinAthlete }) => [FinMatchNo >> 1, FinAthlete]))
}

/**
 * Brings the losers of a round into a classification event that starts one round later. While a match is open again
 * its former loser stays there, unless he has left the match itself.
 */
export function enterLosers(state: FinalsState, phase: number, classification: FinalsState) {
  const matches = matchesOf(state, phase)
  const losers = losersOfPhase(state, phase)
  const open = matches.filter((match) => !winnerOf(match) && match.some((side) => mayWin(state, side)))
  classification.awaited = new Set(open.map(([{ FinMatchNo }]) => FinMatchNo / 2))
  classification.event.EvShootOff = 1
  for (const match of matches) {
    const matchNo = match[0].FinMatchNo / 2
    const former = classification.finals.get(matchNo)?.FinAthlete
    const loser = losers.get(matchNo) ?? match.find((side) => side.FinAthlete === former)?.FinAthlete ?? 0
    fill(classification, matchNo, { FinAthlete: loser, FinCoach: 0 })
  }
  move2NextPhase(classification, phase / 2)
}

/*
 * Plays random brackets to their end in random order, with corrections on the way, and compares
 * each with a fresh one into which the last entry of every match went once. Both start from the
 * same draw and settings, so a difference can only come from the path taken. After each entry the
 * bracket is also searched for archers in two places and for winners that cannot be.
 */
import { expect, test } from 'vitest'
import { drawnBracketOf, finalRanks } from '../../../tests/support/brackets'
import { createRandom, shoot } from '../../../tests/support/shooting'
import { type FinalsState, type Match, matchesOf, winnerOf } from './bracket'
import { type EnteredSide, type EntryMode, enterMatch } from './match-entry'
import { STANDARD_PHASES } from './phases'

const allMatches = (state: FinalsState) => STANDARD_PHASES.flatMap((phase) => matchesOf(state, phase))

/** Archers who stand twice in a round, and matches with a winner who is not there or not the only one. */
const faultsOf = (state: FinalsState) =>
  [[64], [32], [16], [8], [4], [2], [1, 0]].flatMap((phases) => {
    // Phases 1 and 0 count as one round, so an archer who stands in both is a fault.
    const round = phases.flatMap((phase) => matchesOf(state, phase))
    // Empty places have no archer. Left in, two of them would look like one archer standing twice.
    const archers = round.flatMap((match) => match.map((side) => side.FinAthlete)).filter(Boolean)
    const winners = round.map((match) => match.filter((side) => side.FinWinLose))
    return [
      ...archers.filter((id, index) => archers.indexOf(id) !== index),
      ...winners.filter((sides) => sides.length > 1 || sides.some((side) => !side.FinAthlete)),
    ]
  })

/** Who stands where, who won and who finished where. */
const outcomeOf = (state: FinalsState) => ({
  slots: allMatches(state).map((match) => match.map((side) => [side.FinAthlete, side.FinWinLose])),
  ranks: finalRanks(state),
})

function randomBracket(random: () => number) {
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!
  const team = pick([true, false, false])
  const start = pick(team ? [2, 4, 8, 12, 16] : [2, 4, 8, 16, 24, 32, 48])
  // From half of start to two and a half times as many: 4 to 20 archers where start is 8.
  const archers = Math.ceil(start * (0.5 + 2 * random()))
  const event = { EvMatchMode: pick([0, 1]), EvCheckGolds: pick([0, 1]) }
  const mode = pick<EntryMode>(['arrows', 'totals', 'result'])
  const draw = () => drawnBracketOf(start, archers, { team, event })

  const entrySides = (match: Match, isComplete: boolean): EnteredSide[] => {
    // Picked once for both sides, so that closest and tie go to the same one and a complete entry
    // has a single winner.
    const winner = pick(match)
    return match.map(({ FinMatchNo }) => ({
      matchNo: FinMatchNo,
      arrows: shoot(random, 2, isComplete ? 15 : 7),
      ends: Array.from({ length: isComplete ? 5 : 2 }, () => 25 + Math.floor(6 * random())),
      // One side wins any shoot-off.
      tiebreak: isComplete ? 'L' : '',
      closest: isComplete && FinMatchNo === winner.FinMatchNo ? 1 : 0,
      score: isComplete ? 5 : 3,
      tie: isComplete && FinMatchNo === winner.FinMatchNo ? 1 : 0,
    }))
  }
  return { draw, mode, entrySides, pick }
}

test('however a bracket is played and corrected, it ends as if every match had been entered once', () => {
  const random = createRandom(2026)
  for (let round = 0; round < 100; round++) {
    const { draw, mode, entrySides, pick } = randomBracket(random)
    const state = draw()
    const entries = new Map<number, EnteredSide[]>()
    const enterOne = (isCorrection: boolean) => {
      const matches = allMatches(state).filter((match) => match.every((side) => side.FinAthlete))
      const open = isCorrection ? matches : matches.filter((match) => !winnerOf(match))
      if (!open.length) return false
      const match = pick(open)
      // About three in ten corrections are incomplete, which can take back a winner whom later
      // matches build on.
      const sides = entrySides(match, !isCorrection || random() < 0.7)
      enterMatch(state, match[0].FinMatchNo, sides, { mode })
      // A later entry for the same match replaces the earlier one, so the replay sees only the
      // last.
      entries.set(match[0].FinMatchNo, sides)
      expect(faultsOf(state)).toEqual([])
      return true
    }

    for (let entry = 0; entry < 40; entry++) enterOne(random() < 0.4)
    // Ends when no match with two archers lacks a winner. That needs entries that are no
    // corrections to be complete.
    while (enterOne(false));

    const replayed = draw()
    for (const [{ FinMatchNo }] of allMatches(replayed)) {
      enterMatch(replayed, FinMatchNo, entries.get(FinMatchNo) ?? [], { mode })
    }
    expect(outcomeOf(state)).toEqual(outcomeOf(replayed))
    const ranks = finalRanks(state).toSorted((a, b) => a - b)
    // Sorted ranks may be shared but leave no gap: 5, 5, 5, 5 after 4 passes, while 1, 2, 4 fails,
    // since 4 is more than the third place.
    expect(ranks.filter((rank, index) => !rank || rank > index + 1)).toEqual([])
  }
})

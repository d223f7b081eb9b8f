import { expect, test } from 'vitest'
import { drawnBracketOf, finalRanks } from '../../../../tests/support/brackets'
import { createRandom, shoot } from '../../../../tests/support/shooting'
import { type FinalsState, type Match, matchesOf, winnerOf } from './bracket'
import { type EnteredSide, type EntryMode, enterMatch } from './match-entry'
import { STANDARD_PHASES } from './phases'

const allMatches = (state: FinalsState) => STANDARD_PHASES.flatMap((phase) => matchesOf(state, phase))

/** Archers who stand twice in a round, and matches with a winner who is not there or not the only one. */
const faultsOf = (state: FinalsState) =>
  [[64], [32], [16], [8], [4], [2], [1, 0]].flatMap((phases) => {
    const round = phases.flatMap((phase) => matchesOf(state, phase))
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

test('however a bracket is played and corrected, it ends as if every match had been entered once', () => {
  const random = createRandom(2026)
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!

  /** A match shot to its end, or some way; one side wins any shoot-off. */
  const entryOf = (match: Match, isComplete: boolean): EnteredSide[] => {
    const closest = isComplete && pick(match)
    const scores = pick([
      [5, 5],
      [6, 2],
    ] as const)
    return match.map((side) => ({
      matchNo: side.FinMatchNo,
      arrows: shoot(random, 2, isComplete ? 15 : 7),
      ends: Array.from({ length: isComplete ? 5 : 2 }, () => 25 + Math.floor(6 * random())),
      tiebreak: isComplete ? 'L' : '',
      closest: side === closest ? 1 : 0,
      score: isComplete ? scores[side === closest ? 0 : 1] : 3,
      tie: side === closest ? 1 : 0,
    }))
  }

  for (let round = 0; round < 100; round++) {
    const team = pick([true, false, false])
    const start = pick(team ? [2, 4, 8, 12, 16] : [2, 4, 8, 16, 24, 32, 48])
    const archers = Math.ceil(start * (0.5 + 2 * random()))
    const event = { EvMatchMode: pick([0, 1]), EvCheckGolds: pick([0, 1]) }
    const locRule = pick(['', 'FR'])
    const mode = pick<EntryMode>(['arrows', 'totals', 'result'])
    const draw = () => drawnBracketOf(start, archers, { team, event, locRule })
    const state = draw()
    const entries = new Map<number, EnteredSide[]>()

    const enterOne = (isCorrection: boolean) => {
      const matches = allMatches(state).filter((match) => match.every((side) => side.FinAthlete))
      const match = pick(isCorrection ? matches : matches.filter((match) => !winnerOf(match)))
      if (!match) return false
      const sides = entryOf(match, !isCorrection || random() < 0.7)
      enterMatch(state, match[0].FinMatchNo, { mode, sides })
      entries.set(match[0].FinMatchNo, sides)
      expect(faultsOf(state)).toEqual([])
      return true
    }
    const expectAsReplayed = () => {
      const replayed = draw()
      for (const [{ FinMatchNo }] of allMatches(replayed)) {
        enterMatch(replayed, FinMatchNo, { mode, sides: entries.get(FinMatchNo) ?? [] })
      }
      expect(outcomeOf(state)).toEqual(outcomeOf(replayed))
    }

    for (let entry = 0; entry < 40; entry++) enterOne(random() < 0.4)
    expectAsReplayed()
    while (enterOne(false));
    expectAsReplayed()
    const ranks = finalRanks(state).toSorted((a, b) => a - b)
    expect(ranks.filter((rank, index) => !rank || rank > index + 1)).toEqual([])
  }
})

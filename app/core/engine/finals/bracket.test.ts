/*
 * Plays random brackets through `enterMatch`, corrections included, then draws the same bracket
 * again and enters the last entry of each match just once. Both must agree on who stands where,
 * who won and who finished where. After each entry, the whole tree is also checked for archers who
 * stand twice and for impossible winners. Everything random comes from one generator, so that one
 * more call to it changes all that follows.
 */
import { expect, test } from 'vitest'
import { drawnBracketOf, finalRanks } from '../../../../tests/support/brackets'
import { createRandom, shoot } from '../../../../tests/support/shooting'
import { type FinalsState, type Match, matchesOf, treeOf, winnerOf } from './bracket'
import type { EntryMode } from './entry-modes'
import { enterMatch, entryOf, holds, type MatchEntry } from './match-entry'
import { numQualifiedByPhase, STANDARD_PHASES } from './phases'

interface Played {
  state: FinalsState
  /** Its place among the events of its tree. */
  event: number
  match: Match
}

/**
 * Two draws of one bracket list their matches in the same order, so that `outcomeOf` can compare
 * them by position.
 */
const allMatches = (main: FinalsState): Played[] =>
  treeOf(main).flatMap((state, event) =>
    STANDARD_PHASES.flatMap((phase) => matchesOf(state, phase).map((match) => ({ state, event, match }))),
  )

/** Archers who stand twice in a round of an event, and matches with a winner who is not there or not the only one. */
const faultsOf = (main: FinalsState) =>
  treeOf(main).flatMap((state) =>
    [[64], [32], [16], [8], [4], [2], [1, 0]].flatMap((phases) => {
      // The gold and bronze matches count as one round, since nobody may stand in both.
      const round = phases.flatMap((phase) => matchesOf(state, phase))
      // Empty slots hold 0 and would otherwise count as one archer who stands there twice.
      const archers = round.flatMap((match) => match.map((side) => side.FinAthlete)).filter(Boolean)
      const winners = round.map((match) => match.filter((side) => side.FinWinLose))
      return [
        ...archers.filter((id, index) => archers.indexOf(id) !== index),
        ...winners.filter((sides) => sides.length > 1 || sides.some((side) => !side.FinAthlete)),
      ]
    }),
  )

/** Who stands where, who won and who finished where. */
const outcomeOf = (main: FinalsState) => ({
  slots: allMatches(main).map(({ match }) => match.map((side) => [side.FinAthlete, side.FinWinLose])),
  ranks: finalRanks(main),
})

test.each([
  ['', 70],
  ['with archers who retire, do not start or are disqualified', 70],
])(
  'however brackets are played and corrected, they end as if every match had been entered once %s',
  (codes, rounds) => {
    const random = createRandom(2026)
    // An empty list gives undefined in spite of the type, and `enterOne` relies on this to stop.
    const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!

    /** A match shot to its end, or some way; one side wins any shoot-off. */
    function entryOfMatch(match: Match, mode: EntryMode, isComplete: boolean): MatchEntry {
      const closest = isComplete && pick(match)
      const scores = pick([
        [5, 5],
        [6, 2],
      ] as const)
      // Carries the fields of all modes at once. At 5 to 5, `tie` tells the sides apart; at 6 to
      // 2, the closest one leads on points too.
      return {
        mode,
        sides: match.map((side) => ({
          matchNo: side.FinMatchNo,
          arrows: shoot(random, 2, isComplete ? 15 : 7),
          ends: Array.from({ length: isComplete ? 5 : 2 }, () => 25 + Math.floor(6 * random())),
          tiebreak: isComplete ? 'L' : '',
          closest: side === closest ? 1 : 0,
          score: isComplete ? scores[side === closest ? 0 : 1] : 3,
          tie: side === closest ? 1 : 0,
          irm: codes ? pick([0, 0, 0, 0, 0, 0, 5, 10, 15]) : 0,
        })),
      }
    }

    let compared = 0
    for (let round = 0; round < rounds; round++) {
      const team = pick([true, false, false])
      const start = pick(team ? [2, 4, 8, 12, 16] : [2, 4, 8, 16, 24, 32, 48])
      const archers = Math.ceil(start * (0.5 + 2 * random()))
      const places = pick([4, 8, start === 48 ? 32 : numQualifiedByPhase(start)])
      const event = { EvMatchMode: pick([0, 1]), EvCheckGolds: pick([0, 1]) }
      const locRule = pick(['', 'FR'])
      const mode = pick<EntryMode>(['arrows', 'totals', 'result'])
      const draw = () => drawnBracketOf(start, archers, { team, event, locRule, places })
      const main = draw()
      const entries = new Map<string, MatchEntry>()
      // Match numbers repeat from event to event of a tree, hence the event in the key.
      const keyOf = ({ event, match }: Played) => `${event}|${match[0].FinMatchNo}`

      const enterOne = (isCorrection: boolean) => {
        const standing = allMatches(main).filter(({ match }) => match.every((side) => side.FinAthlete))
        // A match where both sides have a status counts as over, though nobody has won it.
        const isOpen = ({ match }: Played) => !winnerOf(match) && !match.every((side) => side.FinIrmType)
        const played = pick(isCorrection ? standing : standing.filter(isOpen))
        if (!played) return false
        const { state, match } = played
        const entry = entryOfMatch(match, mode, !isCorrection || random() < 0.7)
        enterMatch(state, match[0].FinMatchNo, entry)
        expect(holds(state, match, entry) && holds(state, match, entryOf(state, match))).toBe(true)
        // A correction replaces the earlier entry, so that the replay knows the last one alone.
        entries.set(keyOf(played), entry)
        expect(faultsOf(main)).toEqual([])
        return true
      }
      const expectAsReplayed = () => {
        const replayed = draw()
        for (const played of allMatches(replayed)) {
          const entry = entries.get(keyOf(played))
          // A status stays when the opponent has gone, but nobody could enter it then.
          if (entry && !enterMatch(played.state, played.match[0].FinMatchNo, entry)) return
        }
        expect(outcomeOf(main)).toEqual(outcomeOf(replayed))
        compared++
      }

      for (let entry = 0; entry < 40; entry++) enterOne(random() < 0.4)
      // Also completes what corrections left unfinished, and ends when no match is open.
      while (enterOne(false));
      expectAsReplayed()
      const ranks = finalRanks(main)
        .filter((rank) => !codes || rank)
        .toSorted((a, b) => a - b)
      if (codes) continue
      // Archers may share a rank, but none may exceed its place in the list: 1, 2, 3, 3, 5 passes,
      // while the 4 in 1, 2, 4 fails.
      expect(ranks.filter((rank, index) => !rank || rank > index + 1)).toEqual([])
    }
    // A replay that breaks off compares nothing; of 70, at least 24 must have gone through.
    expect(compared).toBeGreaterThan(rounds / 3)
  },
)

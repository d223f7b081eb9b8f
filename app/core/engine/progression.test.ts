/*
 * Checks how results move archers and teams through a finals bracket held in memory. Each test
 * draws a bracket, enters matches and then looks at who stands in which slot and at the final
 * ranks. A match takes an even slot and the next one: 0 and 1 are the final, 2 and 3 the bronze
 * match, 4 to 7 the semi-finals, 8 to 15 the quarter-finals. Entering a match changes the state in
 * place, so the order of the entries matters.
 */
import { expect, test } from 'vitest'
import { bracketOf, drawnBracketOf, finalRanks, playRound } from '../../../tests/support/brackets'
import { BYE, emptyFinalsRow, type FinalsState, matchAt } from './bracket'
import { enterMatch } from './match-entry'
import { enterLosers, losersOfPhase } from './progression'

const athletes = (state: FinalsState, ...slots: number[]) => slots.map((slot) => state.finals.get(slot)!.FinAthlete)

/**
 * `matchNo` must be the even slot of the match; `second` goes to the slot after it.
 */
const enter = (state: FinalsState, matchNo: number, first: string, second: string) =>
  enterMatch(state, matchNo, [
    { matchNo, arrows: first },
    { matchNo: matchNo + 1, arrows: second },
  ])
/**
 * Against `LOSS` it decides a match, while the first three arrows of each leave it open.
 */
const WIN = 'LLLLLLLLLLLL'
const LOSS = 'JJJJJJJJJ'

/** Eight archers, played to the podium by their seeds: 101 beats 104 in the semi-final and 102 in the final. */
function playedBracket() {
  const state = drawnBracketOf(4, 8)
  // Each round fills the slots of the next, so phases go downwards; 1 is the bronze match and 0
  // the final.
  for (const phase of [4, 2, 1, 0]) playRound(state, phase)
  return state
}

test('winners go on to the final, the losers of the semi-finals to the bronze match', () => {
  const state = playedBracket()
  // A winner moves to half the even slot: 8 to 4, then 4 to 0. The loser of 4 and 5 goes to 2,
  // that of 6 and 7 to 3.
  expect(athletes(state, 4, 5, 6, 7, 0, 1, 2, 3)).toEqual([101, 104, 103, 102, 101, 102, 104, 103])
  expect(finalRanks(state).slice(0, 4)).toEqual([1, 2, 3, 4])
})

test('an overturned result puts the other archer wherever the first had gone', () => {
  const state = playedBracket()
  // 108 takes over slots 4 and 0 without another shot, and with them the title; 101 drops to rank
  // 5.
  enter(state, 8, LOSS, WIN)
  expect(athletes(state, 4, 5, 0, 1, 2, 3)).toEqual([108, 104, 108, 102, 104, 103])
  expect(finalRanks(state)).toEqual([5, 2, 3, 4, 5, 5, 5, 1])
})

test('a match that is open again takes its archers back, and gives them back once it is decided', () => {
  const state = playedBracket()
  // A deep copy, since `enter` would change a mere reference along with the state.
  const played = structuredClone(state)
  enter(state, 8, WIN.slice(0, 3), LOSS.slice(0, 3))
  expect(athletes(state, 4, 0, 2)).toEqual([0, 0, 0])
  expect(finalRanks(state)).toEqual([0, 0, 3, 0, 5, 5, 5, 0])

  // Equal to the copy only if the later matches kept their results while their archers were away.
  enter(state, 8, WIN, LOSS)
  expect(state).toEqual(played)
})

test('with three archers the third has the bronze match to himself', () => {
  const state = drawnBracketOf(2, 3)
  expect(matchAt(state, 2)).toMatchObject([{ FinAthlete: 0 }, { FinAthlete: 0 }])
  playRound(state, 2)
  // Phase 1 is never played: slot 2 gets no loser, so 103 wins by the bye.
  playRound(state, 0)
  expect(matchAt(state, 2)).toMatchObject([{ FinAthlete: 0 }, { FinAthlete: 103, FinTie: BYE, FinWinLose: 1 }])
  expect(finalRanks(state)).toEqual([1, 2, 3])
})

test('whoever waits for a match that nobody can win goes through, until it is corrected', () => {
  const state = drawnBracketOf(4, 8)
  playRound(state, 4)
  const out = [8, 9].map((matchNo) => ({ matchNo, irm: 10 }))
  enterMatch(state, 8, out)
  expect(matchAt(state, 4)).toMatchObject([{ FinAthlete: 0 }, { FinAthlete: 104, FinTie: BYE }])
  expect(athletes(state, 0, 2)).toEqual([104, 0])

  enterMatch(state, 8, [
    { matchNo: 8, irm: 0, arrows: WIN },
    { matchNo: 9, arrows: LOSS },
  ])
  // 104 loses the bye and the place in the final, as there is an opponent again.
  expect(matchAt(state, 4)).toMatchObject([{ FinAthlete: 101 }, { FinAthlete: 104, FinTie: 0, FinWinLose: 0 }])
  expect(athletes(state, 0, 2)).toEqual([0, 0])
})

test('teams of one club are told apart', () => {
  const team = (club: number, subTeam: number) => club * 1000 + subTeam
  const state = drawnBracketOf(4, 0, { team: true })
  const teams = [team(12, 0), team(15, 2), team(15, 0), team(16, 2), 17_000, 18_000, 19_000, 20_000]
  for (const [index, id] of teams.entries()) state.finals.get(8 + index)!.FinAthlete = id
  for (const matchNo of [8, 10, 12, 14]) enter(state, matchNo, LOSS, WIN)
  // 15002 still stands in slot 4 when 15000 comes into slot 5; going by the club alone could
  // confuse the two.
  enter(state, 10, WIN, LOSS)
  enter(state, 8, WIN, LOSS)
  expect(athletes(state, 4, 5)).toEqual([team(12, 0), team(15, 0)])
})

function classificationOf(main: FinalsState, start: number, winnerRank: number, childPhases: number[] = []) {
  const state = bracketOf(start, 0, { childPhases, event: { EvCodeParent: 'RM', EvWinnerFinalRank: winnerRank } })
  for (let matchNo = 0; matchNo < 4 * start; matchNo++) state.finals.set(matchNo, emptyFinalsRow(matchNo))
  // Shared and not copied, so that places won here show in the ranks of `main`.
  state.rootIndividuals = main.individuals
  return state
}

test('the losers of a round play for their places', () => {
  const main = drawnBracketOf(4, 7, { childPhases: [2] })
  const places = classificationOf(main, 2, 5)
  enter(main, 10, LOSS, WIN)
  // Keyed by the slot to fill: 0 means that there is no loser, and an undecided match is absent.
  expect([...losersOfPhase(main, 4)]).toEqual([
    [4, 0],
    [5, 105],
  ])
  enterLosers(main, 4, places)
  // 105 has a bye, since 101 had one; the others are still at it.
  expect(athletes(places, 4, 5, 6, 7, 0)).toEqual([0, 105, 0, 0, 105])
  // 105 is alone in the final but has not won, as other losers may still come.
  expect(matchAt(places, 0)).toMatchObject([{ FinWinLose: 0 }, { FinWinLose: 0 }])

  playRound(main, 4)
  enterLosers(main, 4, places)
  delete places.awaited
  for (const phase of [2, 1, 0]) playRound(places, phase)
  for (const phase of [2, 1, 0]) playRound(main, phase)
  expect(finalRanks(main)).toEqual([1, 2, 3, 4, 5, 6, 7])
})

/*
 * Enters results into drawn brackets and checks who then stands in which slot, and with which
 * final rank. Slots 0 and 1 are the final, 2 and 3 the bronze match, 4 to 7 the semi-finals; in a
 * bracket from phase 4 the first round begins at slot 8. Entering changes the state in place, so
 * tests that undo and restore a result compare it with a clone taken before.
 */
import { expect, test } from 'vitest'
import { drawnBracketOf, enterSides, finalRanks, playRound } from '../../../../tests/support/brackets'
import { BYE, type FinalsState, matchAt } from './bracket'

const athletes = (state: FinalsState, ...slots: number[]) => slots.map((slot) => state.finals.get(slot)!.FinAthlete)

/**
 * `WIN` has three arrows more than `LOSS`. In the set system an end that only one side has shot
 * gives no set points, so they do not matter there.
 */
const WIN = { arrows: 'LLLLLLLLLLLL' }
const LOSS = { arrows: 'JJJJJJJJJ' }

/** Eight archers, played to the podium by their seeds: 101 beats 104 in the semi-final and 102 in the final. */
function playedBracket() {
  const state = drawnBracketOf(4, 8)
  // The semi-finals come before both medal matches, which take their archers from them.
  for (const phase of [4, 2, 1, 0]) playRound(state, phase)
  return state
}

test('winners go on to the final, the losers of the semi-finals to the bronze match', () => {
  const state = playedBracket()
  expect(athletes(state, 4, 5, 6, 7, 0, 1, 2, 3)).toEqual([101, 104, 103, 102, 101, 102, 104, 103])
  expect(finalRanks(state).slice(0, 4)).toEqual([1, 2, 3, 4])
})

test('an overturned result puts the other archer wherever the first had gone', () => {
  const state = playedBracket()
  // A judge may have ended a match early.
  Object.assign(state.finals.get(4)!, { FinSetScore: 4 })
  // The semi-final was won by shooting, so 108 takes over slot 4 together with its win and goes on
  // to the final. Working the winner out again could open a match that ended on 4 set points.
  enterSides(state, 8, [LOSS, WIN])
  expect(athletes(state, 4, 5, 0, 1, 2, 3)).toEqual([108, 104, 108, 102, 104, 103])
  expect(finalRanks(state)).toEqual([5, 2, 3, 4, 5, 5, 5, 1])
})

test('a match that is open again takes its archers back, and gives them back once it is decided', () => {
  const state = playedBracket()
  const level = { arrows: 'LLLLLLLLLLLLLLL', tiebreak: 'K' }
  enterSides(state, 4, [{ ...level, closest: 1 }, level])
  const played = structuredClone(state)
  // Entering two open scores in a row shows that a second change to an open match does not bring
  // anybody back.
  for (const arrows of ['LLL', 'LLLLLL']) enterSides(state, 8, [{ arrows }, { arrows: 'JJJ' }])
  // 104 leaves the bronze match as well: with slot 4 awaited, his semi-final has neither winner
  // nor loser.
  expect(athletes(state, 4, 0, 2)).toEqual([0, 0, 0])
  expect(finalRanks(state)).toEqual([0, 0, 0, 0, 5, 5, 5, 0])

  enterSides(state, 8, [WIN, LOSS])
  // The point of the shoot-off is in the set score already. At 6-5 a lead of one still counts as
  // level, but it names the leader before a second point could be added.
  expect(state).toEqual(played)
})

test('whoever comes back into a bracket finds his matches as they were shot', () => {
  const state = drawnBracketOf(4, 8, { event: { EvMatchMode: 0 } })
  const [tens, nines] = ['L', 'J'].map((arrow) => arrow.repeat(15)) as [string, string]
  for (const phase of [4, 2, 1, 0]) playRound(state, phase, () => nines)
  const level = { arrows: tens, tiebreak: 'K' }
  enterSides(state, 4, [{ ...level, closest: 1 }, level])
  const played = structuredClone(state)

  enterSides(state, 8, [{ irm: 10 }, { irm: 10 }])
  // With both out nobody is awaited in slot 4, so 104 wins the semi-final alone and takes over the
  // place of 101 in the final, whose result stands.
  expect(finalRanks(state).slice(0, 4)).toEqual([8, 2, 3, 1])
  enterSides(state, 8, [
    { arrows: tens, irm: 0 },
    { arrows: nines, irm: 0 },
  ])
  expect(state).toEqual(played)
})

test('with three archers the third has the bronze match to himself', () => {
  const state = drawnBracketOf(2, 3)
  // 101 has no opponent in the semi-final, and a bye leaves no loser to fill slot 2.
  expect(matchAt(state, 2)).toMatchObject([{ FinAthlete: 0 }, { FinAthlete: 0 }])
  playRound(state, 2)
  playRound(state, 0)
  expect(matchAt(state, 2)).toMatchObject([{ FinAthlete: 0 }, { FinAthlete: 103, FinTie: BYE, FinWinLose: 1 }])
  expect(finalRanks(state)).toEqual([1, 2, 3])
})

test('whoever waits for a match that nobody can win goes through, until it is corrected', () => {
  const state = drawnBracketOf(4, 8)
  enterSides(state, 10, [LOSS, WIN])
  // 104 is alone but gets no bye, since match 8 can still send somebody into slot 4.
  expect(matchAt(state, 4)).toMatchObject([{ FinAthlete: 0 }, { FinAthlete: 104, FinTie: 0, FinWinLose: 0 }])
  enterSides(state, 8, [{ irm: 10 }, { irm: 10 }])
  expect(matchAt(state, 4)).toMatchObject([{ FinAthlete: 0 }, { FinAthlete: 104, FinTie: BYE }])
  expect(athletes(state, 0, 2)).toEqual([104, 0])

  enterSides(state, 8, [{ ...WIN, irm: 0 }, LOSS])
  expect(matchAt(state, 4)).toMatchObject([{ FinAthlete: 101 }, { FinAthlete: 104, FinTie: 0, FinWinLose: 0 }])
  // The bye is gone, and with it the place in the final that it had given.
  expect(athletes(state, 0, 2)).toEqual([0, 0])
})

test('whoever did not start has no bye either', () => {
  const state = drawnBracketOf(4, 8)
  playRound(state, 4)
  enterSides(state, 4, [{ irm: 10 }, {}])
  enterSides(state, 10, [{ irm: 10 }, { irm: 10 }])
  // The code stays in the row of 101, and beyond the medal matches any code keeps him from winning
  // alone.
  expect(matchAt(state, 4)).toMatchObject([{ FinAthlete: 101, FinWinLose: 0 }, { FinAthlete: 0 }])
})

test('the losers of a round play for their places', () => {
  const main = drawnBracketOf(4, 7, { places: 8 })
  const [places] = main.below as [FinalsState]
  // The loser of match 10 goes to slot 10 / 2 = 5 of the event below.
  enterSides(main, 10, [LOSS, WIN])
  // 105 has a bye, as 101 had one in the main event; the other losers are still awaited.
  expect(athletes(places, 4, 5, 6, 7, 0)).toEqual([0, 105, 0, 0, 105])
  expect(matchAt(places, 0)).toMatchObject([{ FinWinLose: 0 }, { FinWinLose: 0 }])

  // An open match keeps its former loser there.
  enterSides(main, 10, [LOSS, { arrows: 'LLL' }])
  expect(athletes(places, 5)).toEqual([105])

  playRound(main, 4)
  // Nobody has a final rank yet, as the losers of this round still have matches to shoot.
  expect(finalRanks(main)).toEqual([0, 0, 0, 0, 0, 0, 0])
  for (const state of [places, main]) for (const phase of [2, 1, 0]) playRound(state, phase)
  expect(finalRanks(main)).toEqual([1, 2, 3, 4, 5, 6, 7])
})

test('who is disqualified in a semi-final wins no bronze by a bye, until that is corrected', () => {
  const state = drawnBracketOf(2, 3)
  enterSides(state, 6, [{ ...LOSS, irm: 15 }, WIN])
  // 102 goes on to slot 6 / 2 - 2 = 1, but slot 3 stays empty because a disqualified loser is not
  // sent on.
  expect(athletes(state, 1, 3)).toEqual([102, 0])
  expect(finalRanks(state)).toEqual([0, 0, 4])
  enterSides(state, 6, [{ ...LOSS, irm: 0 }, WIN])
  expect(matchAt(state, 2)).toMatchObject([{ FinAthlete: 0 }, { FinAthlete: 103, FinTie: BYE }])
  expect(finalRanks(state)).toEqual([0, 0, 3])
})

test.each([
  [5, [1, 2, 3, 4]],
  [10, [1, 2, 4, 4]],
])('left alone in the bronze match, with the code %i the places are %j', (irm, places) => {
  const state = drawnBracketOf(2, 4)
  for (const phase of [2, 0]) playRound(state, phase)
  enterSides(state, 2, [LOSS, { irm }])
  // His opponent is disqualified afterwards, in the semi-final.
  enterSides(state, 4, [WIN, { ...LOSS, irm: 15 }])
  // 103 is alone in the bronze match once 104 is taken out. Retired, he keeps the medal; not
  // having started, he wins nothing, so both end fourth.
  expect(finalRanks(state)).toEqual(places)
})

test('a total announced beside some of its ends stands when its archers come back', () => {
  const state = drawnBracketOf(4, 8, { event: { EvMatchMode: 0 } })
  playRound(state, 4)
  const entered = [
    { ends: [28, 28], total: 140 },
    { ends: [29, 29], total: 58 },
  ]
  enterSides(state, 4, entered, 'totals')
  const played = structuredClone(state)
  enterSides(state, 8, [{ arrows: 'LLL' }])
  expect(athletes(state, 0, 2)).toEqual([0, 0])
  enterSides(state, 8, [{ arrows: 'LLLLLLLLLLLLLLL' }])
  expect(state).toEqual(played)
})

test('somebody who came from elsewhere stays while a match that would lead there is shot', () => {
  const state = drawnBracketOf(4, 8, { event: { EvElimType: 3 } })
  state.finals.get(4)!.FinAthlete = 999
  enterSides(state, 8, [{ arrows: 'LLL' }, { arrows: 'JJJ' }])
  // 999 did not come out of match 8, so while that is open it has no claim to the slot. Only a
  // winner replaces him.
  expect(athletes(state, 4)).toEqual([999])
  enterSides(state, 8, [WIN, LOSS])
  expect(athletes(state, 4)).toEqual([101])
})

test('a coach named after the match goes on with the archer', () => {
  const state = playedBracket()
  state.finals.get(8)!.FinCoach = 7
  enterSides(state, 8, [WIN, LOSS])
  // The same archer is sent again when his coach differs, and the change travels on through the
  // semi-final to the final.
  expect([4, 0].map((slot) => state.finals.get(slot)!.FinCoach)).toEqual([7, 7])
})

test('opponents who have changed places find their match as they shot it, whoever was away meanwhile', () => {
  const state = drawnBracketOf(4, 8)
  playRound(state, 4)
  const [first, second] = matchAt(state, 4)!
  // Each now stands in the slot that the other's match feeds, so match 8 has to take back its
  // archer from slot 5, not from slot 4.
  Object.assign(first, { FinAthlete: 104 })
  Object.assign(second, { FinAthlete: 101 })
  enterSides(state, 4, [LOSS, WIN])
  const played = structuredClone(state)
  for (const matchNo of [8, 10]) {
    enterSides(state, matchNo, [{ arrows: 'LLL' }, { arrows: 'JJJ' }])
    expect(athletes(state, 0, 2)).toEqual([0, 0])
  }
  // Both were away: they come back in the order of the bracket, each with his own arrows.
  enterSides(state, 10, [LOSS, WIN])
  enterSides(state, 8, [WIN, LOSS])
  expect(athletes(state, 4, 5, 0, 2)).toEqual([101, 104, 101, 104])
  expect(matchAt(state, 4)).toMatchObject([{ FinArrowstring: WIN.arrows }, { FinArrowstring: LOSS.arrows }])
  // Only the ranks are compared: the two have returned to their own slots, so the state as a whole
  // differs from the clone.
  expect(finalRanks(state)).toEqual(finalRanks(played))
})

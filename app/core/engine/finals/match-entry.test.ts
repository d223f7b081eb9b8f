/*
 * Enters results into small drawn brackets and checks what the rows of the match then say.
 * drawnBracketOf builds a fresh state for a case, enterSides or enterMatch changes it in place,
 * and matchAt hands out the live rows, which some tests also alter directly. Most outcomes are
 * read through resultOf, which packs scores, shoot-off star or bye, and winner into one string.
 * Where a test enters several times, the entries build on each other, so their order counts.
 */
import { expect, test } from 'vitest'
import { drawnBracketOf, enterSides, type Side } from '../../../../tests/support/brackets'
import { BYE, type FinalsState, matchAt } from './bracket'
import type { EntryMode } from './entry-modes'
import { enterMatch, entryOf, holds } from './match-entry'

/** "6*-5": the scores, the winner's in front of his star where a shoot-off decided; who won stands behind. */
function resultOf(state: FinalsState, matchNo = 4): string {
  const [first, second] = matchAt(state, matchNo)!
  const score = ({ FinSetScore, FinScore, FinTie }: typeof first) =>
    `${state.event.EvMatchMode ? FinSetScore : FinScore}${['', '*', ' bye'][FinTie]}`
  // The winner is read from FinWinLose and not worked out from the scores, so a side can lead 4-0
  // and the match still be open.
  const winner = first.FinWinLose ? 'first' : second.FinWinLose ? 'second' : 'open'
  return `${score(first)}-${score(second)} ${winner}`
}

// A K is an X, an L a 10, a J a 9 and so on; lower case marks a doubtful arrow.
const [A, B] = [{ arrows: 'LLLLLLJJJJJJLLL' }, { arrows: 'JJJJJJLLLLLLLLL' }]

// A set gives 2 points, a level one 1 each, and 6 win. A shoots ends of 30, 30, 27, 27, 30 and B
// 27, 27, 30, 30, 30, which makes 2+2+0+0+1 against 0+0+2+2+1, so 5-5. A doubtful arrow may still
// go up by one: LIj is 27 but perhaps 28, which would level LLI with its 28, so that set stays
// open; against the 29 of LLJ it cannot matter.
test.each<[string, Side, Side, string]>([
  ['three sets are enough', { arrows: 'LLLLLLLLL' }, { arrows: 'JJJJJJJJJ' }, '6-0 first'],
  ['the fifth end decides', { arrows: 'JJJLLLJJJLLLJJJ' }, { arrows: 'LLLJJJLLLJJJLLL' }, '4-6 second'],
  ['five points each call for a shoot-off', A, B, '5-5 open'],
  ['the better arrow wins it', { ...A, tiebreak: 'L' }, { ...B, tiebreak: 'J' }, '6*-5 first'],
  ['an X beats a 10', { ...A, tiebreak: 'L' }, { ...B, tiebreak: 'K' }, '5-6* second'],
  ['also where a ring weighs more', { ...A, tiebreak: 'M' }, { ...B, tiebreak: 'X' }, '5-6* second'],
  ['but no doubtful one', { ...A, tiebreak: 'l' }, { ...B, tiebreak: 'K' }, '5-5 open'],
  ['two Xs do not decide', { ...A, tiebreak: 'K' }, { ...B, tiebreak: 'K' }, '5-5 open'],
  ['until the judge names the closest', { ...A, tiebreak: 'K' }, { ...B, tiebreak: 'K', closest: 1 }, '5-6* second'],
  [
    'who cannot be the one with fewer points',
    { ...A, tiebreak: 'L' },
    { ...B, tiebreak: 'J', closest: 1 },
    '6*-5 first',
  ],
  ['one side has yet to shoot', { ...A, tiebreak: 'L' }, B, '5-5 open'],
  ['whoever retires after it has won it', { ...A, tiebreak: 'L', irm: 5 }, { ...B, tiebreak: 'J' }, '6*-5 first'],
  ['the second round counts', { ...A, tiebreak: 'KJ' }, { ...B, tiebreak: 'KL' }, '5-6* second'],
  ['a doubtful 9 may be worth the set', { arrows: 'LLI' }, { arrows: 'LIj' }, '0-0 open'],
  ['but not against two points more', { arrows: 'LLJ' }, { arrows: 'LIj' }, '2-0 open'],
  ['an end with a gap does not count yet', { arrows: 'L LLLL' }, { arrows: 'JJJJJJ' }, '2-0 open'],
])('set system: %s', (_, first, second, result) => {
  const state = drawnBracketOf(2, 4)
  enterSides(state, 4, [first, second])
  expect(resultOf(state)).toBe(result)
})

test('a shoot-off leaves its arrows as points, with the closest marked where that decided', () => {
  const state = drawnBracketOf(2, 4)
  enterSides(state, 4, [
    { ...A, tiebreak: 'K' },
    { ...B, tiebreak: 'L' },
  ])
  // FinWinnerSet counts the sets won outright, so the level fifth end adds to neither side. The
  // plus in 10+ comes from FinTbClosest, set here because the X beat the 10.
  expect(matchAt(state, 4)).toMatchObject([
    { FinSetPoints: '30|30|27|27|30', FinSetPointsByEnd: '2|2|0|0|1', FinWinnerSet: 2, FinTbDecoded: '10+' },
    { FinSetPoints: '27|27|30|30|30', FinSetPointsByEnd: '0|0|2|2|1', FinWinnerSet: 2, FinTbDecoded: '10' },
  ])
  enterSides(state, 4, [
    { ...A, tiebreak: 'L', closest: 1 },
    { ...B, tiebreak: 'J' },
  ])
  // The 10 beats the 9 by points alone, so the closest mark that was entered is dropped and no
  // plus appears.
  expect(matchAt(state, 4)).toMatchObject([{ FinTbDecoded: '10', FinTbClosest: 0 }, { FinTbDecoded: '9' }])
})

test('one side entered anew takes the mark of the closest arrow from the other, and the confirmations from both', () => {
  const state = drawnBracketOf(2, 4)
  enterSides(state, 4, [
    { ...A, tiebreak: 'K', closest: 1 },
    { ...B, tiebreak: 'K' },
  ])
  // Set on the rows directly, so that the next entry has confirmations to take back.
  for (const side of matchAt(state, 4)!) side.FinConfirmed = 1
  // Only side 5 is sent, so the arrows of side 4 stay; its closest mark goes because just one side
  // of a match can hold it.
  enterMatch(state, 5, { sides: [{ matchNo: 5, ...B, tiebreak: 'K', closest: 1 }] })
  expect(matchAt(state, 4)).toMatchObject([
    { FinTie: 0, FinTbDecoded: '10', FinConfirmed: 0 },
    { FinTie: 1, FinTbDecoded: '10+', FinConfirmed: 0 },
  ])
})

/**
 * Fifteen arrows are five ends of three, so tens and Xs both total 150 and only the count of Xs
 * tells them apart.
 */
const TENS = 'L'.repeat(15)
const XS = 'K'.repeat(15)

// In the case of the golds both sides total 146: 13 tens and two 8s against 12 Xs, two 9s and an
// 8. The first has 13 golds to 12 and wins, although the second has 12 Xs to none, because golds
// are compared first.
test.each<[string, { EvCheckGolds?: number; EvCheckXNines?: number }, Side, Side, string]>([
  ['the higher total wins', {}, { arrows: TENS }, { arrows: `${TENS.slice(1)}J` }, '150-149 first'],
  ['nobody wins while arrows are missing', {}, { arrows: TENS }, { arrows: TENS.slice(3) }, '150-120 open'],
  ['Xs do not count by themselves', {}, { arrows: TENS }, { arrows: XS }, '150-150 open'],
  ['Xs count where the event says so', { EvCheckXNines: 1 }, { arrows: TENS }, { arrows: XS }, '150-150 second'],
  [
    'golds come before them',
    { EvCheckGolds: 1, EvCheckXNines: 1 },
    { arrows: `${'L'.repeat(13)}II` },
    { arrows: `${'K'.repeat(12)}JJI` },
    '146-146 first',
  ],
  [
    'a shoot-off settles the rest',
    {},
    { arrows: TENS, tiebreak: 'J' },
    { arrows: TENS, tiebreak: 'L' },
    '150-150* second',
  ],
])('cumulative: %s', (_, event, first, second, result) => {
  const state = drawnBracketOf(2, 4, { event: { EvMatchMode: 0, ...event } })
  enterSides(state, 4, [first, second])
  expect(resultOf(state)).toBe(result)
})

// Ends of 28, 27, 29 against 27, 27, 26 give 2+1+2 to 0+1+0, so 5-1, one point short of the 6 that
// win. A blank end is not a zero: it gives no set points but holds its place, so the two ends
// after it make 4-0. In result mode a tie mark decides only between level scores or beside a
// finished one; at 4-2 it is dropped.
test.each<[string, number, EntryMode, Side, Side, string]>([
  ['ends make sets', 1, 'totals', { ends: ['28', '27', '29'] }, { ends: [27, 27, 26] }, '5-1 open'],
  ['an end not typed keeps its place', 1, 'totals', { ends: ['', 29, 29] }, { ends: [30, 28, 28] }, '4-0 open'],
  ['ends make the total', 0, 'totals', { ends: [28, 28, 28, 28, 28] }, { ends: [28, 28, 28, 28, 27] }, '140-139 first'],
  ['a total stands for its ends', 0, 'totals', { total: '140', ends: [''] }, { total: 141 }, '140-141 second'],
  ['a total of some ends is none yet', 0, 'totals', { ends: [28, 28] }, { ends: [28, 27] }, '56-55 open'],
  ['nor does a shoot-off decide before any end', 0, 'totals', { ends: [''], closest: 1 }, { ends: [''] }, '0-0 open'],
  ['a result in sets', 1, 'result', { score: 2 }, { score: 6 }, '2-6 second'],
  ['a result with its shoot-off', 1, 'result', { score: 6, tie: 1 }, { score: 5 }, '6*-5 first'],
  ['whatever its score', 1, 'result', { score: 4 }, { score: 4, tie: 1 }, '4-4* second'],
  ['a level result is none', 1, 'result', { score: 5 }, { score: 5 }, '5-5 open'],
  ['nor is a match under way', 1, 'result', { score: 4, tie: 1 }, { score: 2 }, '4-2 open'],
  ['a level total with its shoot-off', 0, 'result', { score: 140 }, { score: 140, tie: 1 }, '140-140* second'],
])('%s', (_, EvMatchMode, mode, first, second, result) => {
  const state = drawnBracketOf(2, 4, { event: { EvMatchMode } })
  enterSides(state, 4, [first, second], mode)
  expect(resultOf(state)).toBe(result)
})

test.each([
  ['a team may win with ends after the last that counts', true, '10-0 first'],
  ['an archer may not, but sees the sets', false, '0-0 open'],
])('%s', (_, team, result) => {
  const state = drawnBracketOf(2, 4, { team })
  enterSides(state, 4, [{ ends: [29, 29, 29, 29, 29] }, { ends: [25, 25, 25, 25, 25] }], 'totals')
  expect(resultOf(state)).toBe(result)
  // Both cases show five won ends, though only the team's score takes them up as 10-0.
  expect(matchAt(state, 4)).toMatchObject([{ FinSetPointsByEnd: '2|2|2|2|2' }, { FinSetPointsByEnd: '0|0|0|0|0' }])
})

test('an announced shoot-off holds against arrows entered before', () => {
  const state = drawnBracketOf(2, 4)
  enterSides(state, 4, [
    { ...A, tiebreak: 'L' },
    { ...B, tiebreak: 'J' },
  ])
  // A result without shootOff leaves the stored tiebreak arrows alone. L against J would still
  // favour the first side, but the tie mark entered now names the second, and that holds.
  enterSides(state, 4, [{ score: 5 }, { score: 5, tie: 1 }], 'result')
  expect(resultOf(state)).toBe('5-5* second')
  // A side of another match changes nothing.
  expect(enterMatch(state, 4, { mode: 'result', sides: [{ matchNo: 6, score: 6 }] })).toBe(true)
  expect(resultOf(state)).toBe('5-5* second')
})

/**
 * Two ends of 30 against 27 are a 4-0 lead in sets, or 60-54 in total: ahead, but not yet won.
 */
const AHEAD: Side = { arrows: 'LLLLLL' }
const BEHIND: Side = { arrows: 'JJJJJJ' }

/** Own arrows and those of the opponent, in a match that has not begun, while ahead, behind and level, and once won. */
const STANDS = [
  ['', ''],
  ['LLLLLL', 'JJJJJJ'],
  ['JJJJJJ', 'LLLLLL'],
  ['LLLLLL', 'LLLLLL'],
  ['LLLLLLJJJJJJLLL', 'JJJJJJLLLLLLJJJ'],
] as const

/** "out" is who loses whatever the score, so that the opponent goes on as by a bye. */
test.each<[string, number, boolean, string]>([
  ['nobody with a status', 0, false, 'open open open open wins'],
  ['an archer who retires', 5, false, 'loses loses loses loses wins'],
  ['a team that retires', 5, true, 'out out out out out'],
  ['an archer who did not start', 10, false, 'out out out out out'],
  ['a team that did not start', 10, true, 'out out out out out'],
  ['an archer who is disqualified', 15, false, 'out out out out out'],
  ['a team that is disqualified', 15, true, 'out out out out out'],
  ['who is disqualified for his behaviour later', 20, false, 'loses wins loses loses wins'],
])('%s (code %i, team: %s): %s', (_, irm, team, outcomes) => {
  // A status must have the same effect in sets and in totals, and on either side of the match, so
  // each row of the table runs four times.
  for (const EvMatchMode of [0, 1]) {
    for (const slot of [0, 1]) {
      const found = STANDS.map(([own, other]) => {
        const state = drawnBracketOf(2, 4, { team, event: { EvMatchMode } })
        const sides = [{ arrows: own, irm }, { arrows: other }]
        // Reversing in place is harmless to the other cases, since sides is built anew for each
        // stand.
        enterSides(state, 4, slot ? sides.reverse() : sides)
        const [side, opponent] = [slot, 1 - slot].map((index) => matchAt(state, 4)![index]!)
        if (side!.FinWinLose) return 'wins'
        // A bye for the opponent means that the score no longer matters; without it the side
        // merely lost. The five words joined below follow the order of STANDS.
        return opponent!.FinWinLose ? (opponent!.FinTie === BYE ? 'out' : 'loses') : 'open'
      })
      expect(found.join(' ')).toBe(outcomes)
    }
  }
})

test('who has retired ahead stays out once phones have confirmed that, until it is taken back', () => {
  const state = drawnBracketOf(2, 4)
  // The third argument of the steps is time: the first two entries confirm the status 5, the last
  // one sets it to 0 without confirming. The opponent is entered once, after the first, and his
  // arrows stay for the later steps.
  const results = [5, 5, 0].map((irm, time) => {
    enterMatch(state, 4, { confirm: time < 2, sides: [{ matchNo: 4, ...AHEAD, irm }] })
    if (!time) enterMatch(state, 4, { confirm: true, sides: [{ matchNo: 5, ...BEHIND }] })
    return resultOf(state)
  })
  expect(results).toEqual(['4-0 second', '4-0 second', '4-0 open'])
  // Taking the status back opens the match again, so the place in the next match must be empty
  // too.
  expect(matchAt(state, 0)![0].FinAthlete).toBe(0)
})

test('a total without its ends does not tell that its match goes on', () => {
  const state = drawnBracketOf(2, 4, { event: { EvMatchMode: 0 } })
  enterSides(state, 4, [{ score: 140, irm: 5 }, { score: 138 }], 'result')
  expect(resultOf(state)).toBe('140-138 first')
})

test('a code on both sides lets nobody through; taken back, the match counts again', () => {
  const state = drawnBracketOf(2, 4)
  const [won, lost] = [{ arrows: 'LLLLLLLLL' }, { arrows: 'JJJJJJJJJ' }]
  // The three entries follow each other on one state, and a side without irm keeps the code it
  // had. So in the second step the second side still has 15 and the first goes on by a bye despite
  // 0-6; only the third step clears it.
  const results = [
    [
      { ...AHEAD, irm: 10 },
      { ...BEHIND, irm: 15 },
    ],
    [{ ...lost, irm: 0 }, won],
    [lost, { ...won, irm: 0 }],
  ].map((sides) => {
    enterSides(state, 4, sides)
    return resultOf(state)
  })
  expect(results).toEqual(['4-0 open', '0 bye-6 first', '0-6 second'])
})

test('a result that both sides confirmed before anybody had won is known again', () => {
  const state = drawnBracketOf(2, 4)
  const scores = [3, 1].map((score, side) => ({ matchNo: 4 + side, score }))
  // With 3 points nobody has reached 6, so it is the confirmation of both sides that makes this a
  // win.
  enterMatch(state, 4, { mode: 'result', confirm: true, sides: scores })
  expect(resultOf(state)).toBe('3-1 first')
  const match = matchAt(state, 4)!
  // holds takes the confirmation from the rows, as the entry that entryOf builds does not carry
  // it.
  expect(holds(state, match, entryOf(state, match))).toBe(true)
})

test('a match that a field device has given to somebody is known again, and can be corrected', () => {
  const state = drawnBracketOf(2, 4)
  enterSides(state, 4, [AHEAD, BEHIND])
  const match = matchAt(state, 4)!
  const open = entryOf(state, match)
  // Written past enterMatch, as by a device: the scores still say 4-0 and open. Once there is a
  // winner, holds ignores FinWinLose, so the entry is recognised all the same.
  match[1].FinWinLose = 1
  expect([entryOf(state, match), holds(state, match, open)]).toEqual([open, true])
  enterSides(state, 4, [BEHIND, AHEAD])
  expect(resultOf(state)).toBe('0-4 open')
})

test('whoever had won by a former rule loses once the same is saved again', () => {
  const state = drawnBracketOf(2, 4)
  const sides = [{ ...AHEAD, irm: 5 }, BEHIND]
  enterSides(state, 4, sides)
  const match = matchAt(state, 4)!
  // Swaps winner and loser on the rows. The same entry still counts as held, since holds ignores
  // who won, so it is turnsRound that makes the second save write again.
  for (const side of match) side.FinWinLose = 1 - side.FinWinLose
  enterSides(state, 4, sides)
  // The final must hold the new winner as well, not just the match be turned.
  expect([resultOf(state), matchAt(state, 0)![0].FinAthlete]).toEqual(['4-0 second', match[1].FinAthlete])
})

test('a bye cannot be entered', () => {
  const state = drawnBracketOf(4, 7)
  // A deep copy is needed, because entries change the rows in place and a plain reference would
  // change with them.
  const before = structuredClone(state.finals)
  expect(matchAt(state, 8)).toMatchObject([{ FinAthlete: 101, FinTie: BYE }, { FinAthlete: 0 }])
  // Match 8 has one archer and a bye, and match 900 does not exist; both are refused before
  // anything is written.
  expect(enterSides(state, 8, [AHEAD, BEHIND])).toBe(false)
  expect(enterSides(state, 900, [AHEAD, BEHIND])).toBe(false)
  expect(state.finals).toEqual(before)
})

test.each<[EntryMode, EntryMode, Side, Side]>([
  ['arrows', 'arrows', { arrows: 'LLLLLLLLL' }, { arrows: 'JJJJJJJJJ' }],
  ['totals', 'totals', { ends: [30, 30, 30] }, { ends: [27, 27, 27] }],
  ['result', 'arrows', { score: 6 }, { score: 0 }],
])('a match entered as %s leaves nothing when it is cleared as %s', (mode, clearMode, first, second) => {
  const state = drawnBracketOf(2, 4)
  const before = structuredClone(state.finals)
  enterSides(state, 4, [first, second], mode)
  // Shows that the winner had reached the final, so the comparison at the end also proves that he
  // is taken back from there.
  expect(state.finals.get(0)).toMatchObject({ FinAthlete: 101 })
  // Holds blanks for the fields of arrows and totals alike, as each mode reads only its own.
  const nothing = { arrows: '', ends: ['', '', ''], tiebreak: '', closest: 0, irm: 0 }
  enterSides(state, 4, [nothing, nothing], clearMode)
  expect(state.finals).toEqual(before)
})

test("the judge's closest arrow stays named while another arrow is missing", () => {
  const state = drawnBracketOf(2, 4)
  // Without one of its 15 arrows the fifth end has only two, so the match stays open; the mark
  // must wait for the missing arrow and not be lost.
  enterSides(state, 4, [
    { ...A, arrows: A.arrows.slice(1), tiebreak: 'K', closest: 1 },
    { ...B, tiebreak: 'K' },
  ])
  expect(matchAt(state, 4)).toMatchObject([{ FinTbClosest: 1, FinWinLose: 0 }, { FinTbClosest: 0 }])
})

/*
 * Checks what entering a match makes of its scores, its winner and the bracket behind it. Each
 * test draws a bracket, enters two sides through `enter` and mostly compares the short text that
 * `resultOf` makes of the stored rows. The tables go through the set system, cumulative scores,
 * typed totals and results, and the codes for archers who drop out. The last tests deal with what
 * must not change: byes, foreign sides, and a bracket after its match has been cleared.
 */
import { expect, test } from 'vitest'
import { drawnBracketOf } from '../../../tests/support/brackets'
import { BYE, type FinalsState, matchAt } from './bracket'
import { type EnteredSide, type EntryMode, enterMatch } from './match-entry'

/**
 * The numbers sent as `irm`; 0 takes a code back.
 */
const IRM_CODES = { DNF: 5, DNS: 10, DSQ: 15, DQB: 20 }

type Side = Omit<EnteredSide, 'matchNo'>

/**
 * Numbers the sides from the match on, so match 4 has the sides 4 and 5. The state is changed in
 * place, which is why the tests read it again afterwards.
 */
const enter = (state: FinalsState, matchNo: number, sides: readonly Side[], mode?: EntryMode) =>
  enterMatch(
    state,
    matchNo,
    sides.map((side, index) => ({ matchNo: matchNo + index, ...side })),
    { mode },
  )

/** "6*-5": the scores, the winner's in front of his star where a shoot-off decided; who won stands behind. */
function resultOf(state: FinalsState, matchNo = 4): string {
  // The match has to exist. Stars and byes come from `FinTie` and the winner from `FinWinLose`,
  // each on its own, so a text can also show a shoot-off that has not been won.
  const [first, second] = matchAt(state, matchNo)!
  const score = ({ FinSetScore, FinScore, FinTie }: typeof first) =>
    `${state.event.EvMatchMode ? FinSetScore : FinScore}${['', '*', ' bye'][FinTie]}`
  const winner = first.FinWinLose ? 'first' : second.FinWinLose ? 'second' : 'open'
  return `${score(first)}-${score(second)} ${winner}`
}

// A K is an X, an L a 10, a J a 9 and so on; lower case marks a doubtful arrow.
const LEVEL = ['LLLLLLJJJJJJLLL', 'JJJJJJLLLLLLLLL']

// The two `LEVEL` strings make ends of 30, 30, 27, 27, 30 against 27, 27, 30, 30, 30, which is
// 2+2+0+0+1 set points, five for each side. In the doubtful cases, 28 stands against 27 with an
// arrow that may gain a point: the set could still be level, so it gives nothing yet. At 29
// against 27 the doubt no longer matters and the set counts.
test.each<[string, Side, Side, string]>([
  ['three sets are enough', { arrows: 'LLLLLLLLL' }, { arrows: 'JJJJJJJJJ' }, '6-0 first'],
  ['the fifth end decides', { arrows: 'JJJLLLJJJLLLJJJ' }, { arrows: 'LLLJJJLLLJJJLLL' }, '4-6 second'],
  ['five points each call for a shoot-off', { arrows: LEVEL[0] }, { arrows: LEVEL[1] }, '5-5 open'],
  ['the better arrow wins it', { arrows: LEVEL[0], tiebreak: 'L' }, { arrows: LEVEL[1], tiebreak: 'J' }, '6*-5 first'],
  ['an X beats a 10', { arrows: LEVEL[0], tiebreak: 'L' }, { arrows: LEVEL[1], tiebreak: 'K' }, '5-6* second'],
  ['two Xs do not decide', { arrows: LEVEL[0], tiebreak: 'K' }, { arrows: LEVEL[1], tiebreak: 'K' }, '5-5 open'],
  [
    'until the judge names the closest',
    { arrows: LEVEL[0], tiebreak: 'K' },
    { arrows: LEVEL[1], tiebreak: 'K', closest: 1 },
    '5-6* second',
  ],
  [
    'who cannot be the one with fewer points',
    { arrows: LEVEL[0], tiebreak: 'L' },
    { arrows: LEVEL[1], tiebreak: 'J', closest: 1 },
    '6*-5 first',
  ],
  ['one side has yet to shoot', { arrows: LEVEL[0], tiebreak: 'L' }, { arrows: LEVEL[1] }, '5-5 open'],
  [
    'the second round counts',
    { arrows: LEVEL[0], tiebreak: 'KJ' },
    { arrows: LEVEL[1], tiebreak: 'KL' },
    '5-6* second',
  ],
  ['a doubtful 9 may be worth the set', { arrows: 'LLI' }, { arrows: 'LIj' }, '0-0 open'],
  ['but not against two points more', { arrows: 'LLJ' }, { arrows: 'LIj' }, '2-0 open'],
  ['an end with a gap does not count yet', { arrows: 'L LLLL' }, { arrows: 'JJJJJJ' }, '2-0 open'],
])('set system: %s', (_, first, second, result) => {
  const state = drawnBracketOf(2, 4)
  enter(state, 4, [first, second])
  expect(resultOf(state)).toBe(result)
})

test('a shoot-off leaves its arrows as points, with the closest marked', () => {
  const state = drawnBracketOf(2, 4)
  enter(state, 4, [
    { arrows: LEVEL[0], tiebreak: 'K' },
    { arrows: LEVEL[1], tiebreak: 'L' },
  ])
  // Nobody sent `closest` here: the mark follows from the X beating the 10. Both arrows are worth
  // ten points, and the plus tells the X apart.
  expect(matchAt(state, 4)).toMatchObject([
    { FinSetPoints: '30|30|27|27|30', FinSetPointsByEnd: '2|2|0|0|1', FinTbDecoded: '10+', FinTbClosest: 1 },
    { FinSetPoints: '27|27|30|30|30', FinSetPointsByEnd: '0|0|2|2|1', FinTbDecoded: '10', FinTbClosest: 0 },
  ])
})

/**
 * Both come to 150 points from fifteen arrows, so only a count of Xs can separate them.
 */
const TENS = 'L'.repeat(15)
const XS = 'K'.repeat(15)

// In the case of the golds both sides have 146 points: 13 tens and two 8s against 12 Xs, two 9s
// and an 8. Thirteen golds beat twelve, although the second side has all the Xs.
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
  // Mode 0 scores by the total; the fields of the case are added to the event or override it.
  const state = drawnBracketOf(2, 4, { event: { EvMatchMode: 0, ...event } })
  enter(state, 4, [first, second])
  expect(resultOf(state)).toBe(result)
})

// Ends of 28, 27, 29 against 27, 27, 26 give 2-0, 1-1 and 2-0, so 5-1, and the match stays open
// below six points. Five ends won in a row would make ten points, which no match reaches, so such
// an entry scores nothing. An empty end is skipped without moving the later ones up. In cumulative
// matches a typed total decides at once, while a sum of two ends waits for the rest.
test.each<[string, number, EntryMode, Side, Side, string]>([
  ['ends make sets', 1, 'totals', { ends: ['28', '27', '29'] }, { ends: [27, 27, 26] }, '5-1 open'],
  ['an end not typed keeps its place', 1, 'totals', { ends: ['', 29, 29] }, { ends: [30, 28, 28] }, '4-0 open'],
  ['no match gives ten points', 1, 'totals', { ends: [9, 9, 9, 9, 9] }, { ends: [8, 8, 8, 8, 8] }, '0-0 open'],
  ['ends make the total', 0, 'totals', { ends: [28, 28, 28, 28, 28] }, { ends: [28, 28, 28, 28, 27] }, '140-139 first'],
  ['a total stands for its ends', 0, 'totals', { total: '140', ends: [''] }, { total: 141 }, '140-141 second'],
  ['a total of some ends is none yet', 0, 'totals', { ends: [28, 28] }, { ends: [28, 27] }, '56-55 open'],
  ['a result in sets', 1, 'result', { score: 2 }, { score: 6 }, '2-6 second'],
  ['a result with its shoot-off', 1, 'result', { score: 6, tie: 1 }, { score: 5 }, '6*-5 first'],
  ['a level result is none', 1, 'result', { score: 5 }, { score: 5 }, '5-5 open'],
  ['nor is a match under way', 1, 'result', { score: 4 }, { score: 2 }, '4-2 open'],
  ['a level total with its shoot-off', 0, 'result', { score: 140 }, { score: 140, tie: 1 }, '140-140* second'],
])('%s', (_, EvMatchMode, mode, first, second, result) => {
  const state = drawnBracketOf(2, 4, { event: { EvMatchMode } })
  enter(state, 4, [first, second], mode)
  expect(resultOf(state)).toBe(result)
})

test('an announced shoot-off holds against arrows entered before', () => {
  const state = drawnBracketOf(2, 4)
  enter(state, 4, [
    { arrows: LEVEL[0], tiebreak: 'L' },
    { arrows: LEVEL[1], tiebreak: 'J' },
  ])
  // The stored arrows alone would give '6*-5 first', as in the table of the set system. The result
  // entered later has to win over them, and its scores stay as typed.
  enter(state, 4, [{ score: 5 }, { score: 5, tie: 1 }], 'result')
  expect(resultOf(state)).toBe('5-5* second')
})

const AHEAD: Side = { arrows: 'LLLLLL' }
const BEHIND: Side = { arrows: 'JJJJJJ' }

// After two ends the match would be open without a code. DNS and DSQ give the other side a bye
// whatever the score, and so does DNF in a team match. An individual DNF lets the score decide as
// it stands, and the other side goes through when it is level. With DQB the side that is ahead
// still wins.
test.each<[keyof typeof IRM_CODES, boolean, Side, Side, string]>([
  ['DNS', false, AHEAD, BEHIND, '4-0 bye second'],
  ['DSQ', false, AHEAD, BEHIND, '4-0 bye second'],
  ['DNF', true, AHEAD, BEHIND, '4-0 bye second'],
  ['DSQ', true, AHEAD, BEHIND, '4-0 bye second'],
  ['DNF', false, BEHIND, AHEAD, '0-4 second'],
  ['DNF', false, AHEAD, BEHIND, '4-0 first'],
  ['DNF', false, {}, {}, '0-0 second'],
  ['DQB', false, AHEAD, BEHIND, '4-0 first'],
])('%s (team: %s) on either side', (code, team, coded, other, result) => {
  const irm = IRM_CODES[code]
  const state = drawnBracketOf(2, 4, { team })
  enter(state, 4, [{ ...coded, irm }, other])
  expect(resultOf(state)).toBe(result)

  // The same match with the sides exchanged has to give the mirrored result, so that no rule
  // depends on who stands first.
  const swapped = drawnBracketOf(2, 4, { team })
  enter(swapped, 4, [other, { ...coded, irm }])
  // Cut at the last blank, '4-0 bye second' leaves '4-0 bye', which turns into '0 bye-4'; the bye
  // stays with its own score.
  const [scores, winner] = [result.slice(0, result.lastIndexOf(' ')), result.slice(result.lastIndexOf(' ') + 1)]
  expect(resultOf(swapped)).toBe(`${scores.split('-').reverse().join('-')} ${winner === 'first' ? 'second' : 'first'}`)
})

test('a code on both sides lets nobody through; taken back, the match counts again', () => {
  const state = drawnBracketOf(2, 4)
  enter(state, 4, [
    { ...AHEAD, irm: 10 },
    { ...BEHIND, irm: 15 },
  ])
  expect(resultOf(state)).toBe('4-0 open')
  // Only the first side's code is taken back. The second keeps its own, so the first goes through
  // with a bye.
  enter(state, 4, [
    { arrows: 'LLLLLLLLL', irm: 0 },
    { arrows: 'JJJJJJJJJ', irm: 15 },
  ])
  expect(resultOf(state)).toBe('6 bye-0 first')
  // The first side sends no `irm` and has none stored. With the last code gone, the bye has to go
  // as well and the arrows decide again.
  enter(state, 4, [{ arrows: 'JJJJJJJJJ' }, { arrows: 'LLLLLLLLL', irm: 0 }])
  expect(resultOf(state)).toBe('0-6 second')
})

test('a bye cannot be entered, and a side of another match is ignored', () => {
  const state = drawnBracketOf(4, 7)
  // A deep copy, as entering changes the rows in place and the comparison at the end would
  // otherwise hold the state against itself.
  const before = structuredClone(state.finals)
  expect(matchAt(state, 8)).toMatchObject([{ FinAthlete: 101, FinTie: BYE }, { FinAthlete: 0 }])
  expect(enter(state, 8, [AHEAD, BEHIND])).toBe(false)
  expect(enter(state, 900, [AHEAD, BEHIND])).toBe(false)
  // Match 10 exists, so the entry is accepted, but side 12 does not belong to it and nothing is
  // written.
  expect(enterMatch(state, 10, [{ matchNo: 12, ...AHEAD }])).toBe(true)
  expect(state.finals).toEqual(before)
})

test('clearing a match leaves nothing of it, however it was entered', () => {
  for (const [mode, sides] of [
    ['arrows', [{ arrows: 'LLLLLLLLL' }, { arrows: 'JJJJJJJJJ' }]],
    ['totals', [{ ends: [30, 30, 30] }, { ends: [27, 27, 27] }]],
    ['result', [{ score: 6 }, { score: 0 }]],
  ] as [EntryMode, Side[]][]) {
    const state = drawnBracketOf(2, 4)
    const before = structuredClone(state.finals)
    enter(state, 4, sides, mode)
    // The winner has already moved on to row 0. This makes sure that there is something for the
    // clearing to take back beyond the match itself.
    expect(state.finals.get(0)).toMatchObject({ FinAthlete: 101 })
    // Typed totals are cleared in their own mode, while arrows and typed results are both cleared
    // by empty arrows.
    enter(
      state,
      4,
      [
        { arrows: '', ends: [], irm: 0 },
        { arrows: '', ends: [], irm: 0 },
      ],
      mode === 'totals' ? mode : 'arrows',
    )
    expect(state.finals).toEqual(before)
  }
})

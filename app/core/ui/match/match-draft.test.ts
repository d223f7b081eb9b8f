/*
 * Tests the draft of a match on its way from stored rows to typed scores and back to an entry.
 * openMatch and draftMatch make the draft, the tests change it through its setters or directly,
 * and previewOf, entryFrom or playedFrom show what it now means. Several tests also store the
 * entry with enterMatch and read the rows again. The match used is number 4, whose second side has
 * number 5; sides, ends and arrows are counted from 0.
 */
import { expect, test } from 'vitest'
import { drawnBracketOf, enterSides, type Side } from '../../../../tests/support/brackets'
import { matchAt, winnerOf } from '../../engine/finals/bracket'
import type { EntryMode } from '../../engine/finals/entry-modes'
import { enterMatch } from '../../engine/finals/match-entry'
import {
  decisionEnd,
  draftMatch,
  entryFrom,
  hasShootOff,
  isChanged,
  isEmptied,
  openMatch,
  playedFrom,
  previewOf,
  scoreOf,
  setArrow,
  setClosest,
  setEnd,
} from './match-draft'

/** A semi-final in sets of three arrows, opened after this was entered. */
function open(sides: Side[] = [], mode?: EntryMode) {
  const state = drawnBracketOf(2, 4)
  // Scores are entered before the match is opened, so they count as stored and the fresh draft as
  // unchanged.
  if (sides.length) enterSides(state, 4, sides, mode)
  const opened = openMatch(state, matchAt(state, 4)!)
  return { state, opened, draft: draftMatch(opened) }
}

/**
 * Totals are kept as text, where an empty string is an end not typed and "0" is a total.
 */
const ends = (...totals: number[]) => ({ ends: totals.map(String) })

test.each<[string, Side[], EntryMode]>([
  ['arrows', [{ arrows: 'LLLLLLLLL' }, { arrows: 'JJJJJJJJJ' }], 'arrows'],
  ['end totals', [ends(27, 27, 27), ends(25, 25, 25)], 'totals'],
  ['a result alone', [{ score: 6 }, { score: 2 }], 'result'],
  ['a result after a shoot-off', [{ score: 6, tie: 1 }, { score: 5 }], 'result'],
])('a look at both ways of entering changes nothing of %s; a status alone keeps the score', (_name, sides, mode) => {
  const { state, opened, draft } = open(sides, mode)
  // The rows are copied, because a change made in place by enterMatch would otherwise show in both
  // and go unnoticed.
  const before = [...matchAt(state, 4)!].map((row) => ({ ...row }))
  // Both modes run on one draft and one state, so the second round also starts from what the first
  // has stored.
  for (const shown of ['totals', 'arrows'] as const) {
    draft.mode = shown
    expect(isChanged(draft, opened)).toBe(false)
    enterMatch(state, 4, entryFrom(draft, opened))
    expect(matchAt(state, 4)).toEqual(before)
  }
  draft.sides[1].irm = 5
  expect(isChanged(draft, opened)).toBe(true)
  expect(previewOf(draft, opened).map((side) => side.FinSetScore)).toEqual(before.map((side) => side.FinSetScore))
})

test('what was typed last counts, whatever is looked at afterwards', () => {
  const { opened, draft } = open([ends(27, 27), ends(25, 28)], 'totals')
  // Side 0, end 2: the third end, which was still empty.
  setEnd(draft, opened, 0, 2, '30')
  draft.mode = 'arrows'
  expect(entryFrom(draft, opened)).toMatchObject({ mode: 'totals', sides: [{ ends: ['27', '27', '30', '', ''] }, {}] })
  // Typing an arrow, unlike switching the mode, makes the arrows count. The totals are not turned
  // into arrows, so just this one is left.
  setArrow(draft, 0, 0, 'L')
  expect(entryFrom(draft, opened)).toMatchObject({ mode: 'arrows', sides: [{ arrows: 'L' }, { arrows: '' }] })
})

test('totals go on from the sums of the arrows', () => {
  const { opened, draft } = open([{ arrows: 'LLLJJJ' }, { arrows: 'JJJLLL' }])
  // The arrows add up to 30 and 27 against 27 and 30. Typing one total takes over the other three
  // as they are and replaces only the 30.
  setEnd(draft, opened, 1, 1, '28')
  expect(entryFrom(draft, opened).sides.map((side) => side.ends?.slice(0, 2))).toEqual([
    ['30', '27'],
    ['27', '28'],
  ])
})

test('a score deleted by hand is no new score', () => {
  const { opened, draft } = open([{ arrows: 'L' }, {}])
  expect(isEmptied(draft, opened)).toBe(false)
  // This was the only arrow of the match, so the draft is empty while the stored match is not.
  setArrow(draft, 0, 0, '')
  expect(isEmptied(draft, opened)).toBe(true)
})

const scoresOf = ({ draft, opened }: Pick<ReturnType<typeof open>, 'draft' | 'opened'>) =>
  previewOf(draft, opened).map((side) => side.FinSetScore)

test('a level match takes a shoot-off', () => {
  const { draft, opened } = open([{ arrows: 'LLLLLLLLLLLLLLL' }, { arrows: 'LLLLLLLLLLLLLLL' }])
  // Five ends of 30 each share their set points, which makes 5–5. The ends decide nothing, hence
  // 0.
  expect(decisionEnd(draft, opened)).toBe(0)
  expect(hasShootOff(draft, previewOf(draft, opened), opened)).toBe(true)
  draft.sides[0].tiebreak = ['J']
  draft.sides[1].tiebreak = ['L']
  expect(winnerOf(previewOf(draft, opened))?.FinMatchNo).toBe(5)
  // It is over by its fifth end now.
  setArrow(draft, 0, 14, 'J')
  // Arrow 14 is the last of the fifth end. It makes 29 against 30, so the match ends 4–6 and
  // playedFrom gives no shoot-off arrows.
  expect([decisionEnd(draft, opened), playedFrom(draft, opened).sides.map(({ tiebreak }) => tiebreak)]).toEqual([
    5,
    ['', ''],
  ])
})

test.each(['totals', 'arrows'] as const)(
  'a correction by %s that ends a match earlier leaves out what came after',
  (mode) => {
    // Arrows and totals describe the same match, so both modes start alike: the first side wins
    // ends 2, 4 and 5 and takes it 6–4.
    const shot = [
      { arrows: 'JJJLLLJJJLLLLLL', ends: [27, 30, 27, 30, 30] },
      { arrows: 'LLLJJJLLLJJJJJJ', ends: [30, 27, 30, 27, 27] },
    ]
    const { state, draft, opened } = open(shot, mode)
    // Turning ends 0 and 2 gives the first side the first three ends, 2 set points each. It has
    // 6–0 after three, so the last two ends fall behind the decision.
    for (const end of [0, 2]) {
      if (mode === 'totals') for (const side of [0, 1]) setEnd(draft, opened, side, end, side ? '20' : '30')
      else for (const arrow of [0, 1, 2]) setArrow(draft, 0, 3 * end + arrow, 'K')
      if (mode === 'arrows') setArrow(draft, 1, 3 * end, 'A')
    }
    expect([decisionEnd(draft, opened), scoresOf({ draft, opened })]).toEqual([3, [6, 0]])
    // playedFrom cuts the entry at the decision; the stored set points below therefore cover three
    // ends and not five.
    enterMatch(state, 4, playedFrom(draft, opened))
    expect(matchAt(state, 4)).toMatchObject([
      { FinSetPointsByEnd: '2|2|2', FinWinLose: 1 },
      { FinSetPointsByEnd: '0|0|0', FinWinLose: 0 },
    ])
    expect(matchAt(state, 0)![0].FinAthlete).toBe(101)
  },
)

test('an end that nobody has typed yet moves no other: the match is over where it stands on the card', () => {
  const { draft, opened } = open([ends(0, 30, 30, 30, 28), ends(0, 20, 20, 20, 29)], 'totals')
  setEnd(draft, opened, 0, 0, '')
  // The three ends of 30 to 20 bring the 6 set points, the last of them in the fourth row. The
  // answer is that row, 4, and not the 3 ends that were won.
  expect(decisionEnd(draft, opened)).toBe(4)
})

// After the name come EvMatchMode, the correction, the expected scores, the number of the winner
// and the tie mark stored for the first side, which is 1 unless a row gives another.
test.each<[string, number, (draft: ReturnType<typeof open>['draft']) => void, number[], number, tie?: number]>([
  ['the closest arrow of the other side', 1, (draft) => setClosest(draft, 1, true), [5, 6], 5],
  [
    'a better arrow of the other side',
    1,
    ({ sides }) => {
      sides[0].tiebreak = ['J']
      sides[1].tiebreak = ['L']
    },
    [5, 6],
    5,
  ],
  ['the closest arrow where the total counts', 0, (draft) => setClosest(draft, 1, true), [140, 140], 5],
  ['the closest arrow where only the score told of it', 1, (draft) => setClosest(draft, 1, true), [5, 6], 5, 0],
])('after a result alone, %s decides its shoot-off', (_name, EvMatchMode, correct, scores, winner, tie = 1) => {
  const state = drawnBracketOf(2, 4, { event: { EvMatchMode } })
  // With sets the first side is stored as winning 6–5, with totals both have 140 and only the tie
  // mark tells them apart.
  enterSides(state, 4, [{ score: EvMatchMode ? 6 : 140, tie }, { score: EvMatchMode ? 5 : 140 }], 'result')
  const opened = openMatch(state, matchAt(state, 4)!)
  const draft = draftMatch(opened)
  expect(hasShootOff(draft, previewOf(draft, opened), opened)).toBe(true)
  correct(draft)
  expect(isChanged(draft, opened)).toBe(true)
  enterMatch(state, 4, entryFrom(draft, opened))
  const match = matchAt(state, 4)!
  // With sets the point of the shoot-off changes sides, 6–5 to 5–6. With totals the scores stay
  // level and only the winner changes.
  expect([match.map((side) => scoreOf(state, side)), winnerOf(match)?.FinMatchNo]).toEqual([scores, winner])
  // It is as typed when the dialog opens again.
  const again = openMatch(state, match)
  expect(draftMatch(again).sides).toEqual(draft.sides)
  expect(isChanged(draftMatch(again), again)).toBe(false)
})

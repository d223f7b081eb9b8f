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
  previewOf,
  setArrow,
  setEnd,
} from './match-draft'

/** A semi-final in sets of three arrows, opened after this was entered. */
function open(sides: Side[] = [], mode?: EntryMode) {
  const state = drawnBracketOf(2, 4)
  if (sides.length) enterSides(state, 4, sides, mode)
  const opened = openMatch(state, matchAt(state, 4)!)
  return { state, opened, draft: draftMatch(opened) }
}

const ends = (...totals: number[]) => ({ ends: totals.map(String) })

test.each<[string, Side[], EntryMode]>([
  ['arrows', [{ arrows: 'LLLLLLLLL' }, { arrows: 'JJJJJJJJJ' }], 'arrows'],
  ['end totals', [ends(27, 27, 27), ends(25, 25, 25)], 'totals'],
  ['a result alone', [{ score: 6 }, { score: 2 }], 'result'],
  ['a result after a shoot-off', [{ score: 6, tie: 1 }, { score: 5 }], 'result'],
])('a look at both ways of entering changes nothing of %s; a status alone keeps the score', (_name, sides, mode) => {
  const { state, opened, draft } = open(sides, mode)
  const before = [...matchAt(state, 4)!].map((row) => ({ ...row }))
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
  setEnd(draft, opened, 0, 2, '30')
  draft.mode = 'arrows'
  expect(entryFrom(draft, opened)).toMatchObject({ mode: 'totals', sides: [{ ends: ['27', '27', '30', '', ''] }, {}] })
  setArrow(draft, 0, 0, 'L')
  expect(entryFrom(draft, opened)).toMatchObject({ mode: 'arrows', sides: [{ arrows: 'L' }, { arrows: '' }] })
})

test('totals go on from the sums of the arrows', () => {
  const { opened, draft } = open([{ arrows: 'LLLJJJ' }, { arrows: 'JJJLLL' }])
  setEnd(draft, opened, 1, 1, '28')
  expect(entryFrom(draft, opened).sides.map((side) => side.ends?.slice(0, 2))).toEqual([
    ['30', '27'],
    ['27', '28'],
  ])
})

test('a score deleted by hand is no new score', () => {
  const { opened, draft } = open([{ arrows: 'L' }, {}])
  expect(isEmptied(draft, opened)).toBe(false)
  setArrow(draft, 0, 0, '')
  expect(isEmptied(draft, opened)).toBe(true)
})

test('an end after the decision is one too many, and a level match takes a shoot-off', () => {
  const won = open([{ arrows: 'LLLLLLLLLLLL' }, { arrows: 'JJJJJJJJJJJJ' }])
  expect(decisionEnd(previewOf(won.draft, won.opened), won.opened.format)).toBe(3)

  const level = open([{ arrows: 'LLLLLLLLLLLLLLL' }, { arrows: 'LLLLLLLLLLLLLLL' }])
  const preview = previewOf(level.draft, level.opened)
  expect(decisionEnd(preview, level.opened.format)).toBe(0)
  expect(hasShootOff(level.draft, preview, level.opened)).toBe(true)
  level.draft.sides[0].tiebreak = ['J']
  level.draft.sides[1].tiebreak = ['L']
  expect(winnerOf(previewOf(level.draft, level.opened))?.FinMatchNo).toBe(5)
})

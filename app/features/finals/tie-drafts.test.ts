/*
 * Takes the drafts of shoot-offs through arrows, marks, moves by hand and refreshes, on one tie of
 * three at place 8. Each test of a draft begins its own and changes it in place, so the order of
 * the calls matters. The last table reads typed text into letters and writes them back.
 */
import { expect, test } from 'vitest'
import { targetKeypad } from '../../core/engine/finals/keypad'
import {
  decisionOf,
  draftOf,
  isDecided,
  isOpen,
  move,
  placing,
  readArrows,
  setArrows,
  setClosest,
  writeArrows,
} from './tie-drafts'

const tie = { rank: 8, ids: [1, 2, 3], shootOff: true, places: [8, 9, 10] }

// Until archer 1 has an arrow too, the list keeps its order, even with 3 marked closest. His miss
// completes the round: 3 leads 2 by the mark, both on 9, and 1 comes last.
test('once all have shot, the better arrow comes first, and the closest of two equal ones before the other', () => {
  const draft = draftOf(undefined, tie)
  setClosest(draft, 3, true)
  expect(draft.order).toEqual([1, 2, 3])
  setArrows(draft, 2, 'J')
  setArrows(draft, 3, 'J')
  expect(draft.order).toEqual([1, 2, 3])
  setArrows(draft, 1, 'A')
  expect(draft.order).toEqual([3, 2, 1])
  // The first move takes 2 below 1; the second finds no neighbour below and changes nothing.
  move(draft, 2, 1)
  move(draft, 2, 1)
  expect(decisionOf([[tie, draft]])).toEqual({
    order: { 8: [3, 1, 2] },
    tiebreaks: {
      1: { arrows: 'A', closest: 0 },
      2: { arrows: 'J', closest: 0 },
      3: { arrows: 'J', closest: 1 },
    },
  })
})

test('who has not shot stands below a miss, in the row where he stood', () => {
  const draft = draftOf(undefined, tie)
  setArrows(draft, 3, 'A')
  setArrows(draft, 2, 'L')
  expect([draft.order, placing(draft)]).toEqual([
    [1, 2, 3],
    [2, 3, 1],
  ])
  // He may shoot a 10 yet.
  expect([1, 2].map((places) => isDecided(draft, places))).toEqual([false, false])
  expect(decisionOf([[tie, draft]]).order).toEqual({ 8: [2, 3, 1] })
  move(draft, 1, -1)
  expect(placing(draft)).toEqual([2, 1, 3])
})

test.each([
  ['a 10 that needed no second arrow', ['L', 'JJ', 'JI']],
  ['a team without its third arrow', ['LL', 'JJJ', 'JII']],
])('%s is not out by its sum', (_name, arrows) => {
  // By their sums, 10 would lose to 18 and 17, and 20 to 27 and 25. Unequal numbers of arrows
  // leave it open instead.
  const draft = draftOf(undefined, tie)
  for (const [index, shot] of arrows.entries()) setArrows(draft, tie.ids[index]!, shot)
  expect(isDecided(draft, 2)).toBe(false)
})

test('equal arrows decide nothing, nor does one that nobody has answered', () => {
  const draft = draftOf(undefined, tie)
  setArrows(draft, 1, 'J')
  expect(isDecided(draft, 1)).toBe(false)
  for (const id of [2, 3]) setArrows(draft, id, 'J')
  expect(isDecided(draft, 1)).toBe(false)
  setClosest(draft, 2, true)
  // The mark lifts 2 above the others, which settles the first place; 1 and 3 remain equal on
  // either side of the second.
  expect([draft.order[0], isDecided(draft, 1), isDecided(draft, 2)]).toEqual([2, true, false])
  expect(tie.ids.map((id) => isOpen(draft, id, 2))).toEqual([true, false, true])
  move(draft, 3, -1)
  expect(isDecided(draft, 2)).toBe(true)
})

test('a draft outlives each refresh, until others are tied', () => {
  const draft = draftOf(undefined, tie)
  move(draft, 3, -1)
  expect(draftOf(draft, { ids: [3, 2, 1] }).order).toEqual([1, 3, 2])
  expect(draftOf(draft, { ids: [1, 2] }).order).toEqual([1, 2])
})

test.each([
  ['10 9 x', 1, 'LJK', '10 9 X'],
  ['0', 1, 'A', 'M'],
  [' ', 1, '', ''],
  ['10, 11', 1, undefined, undefined],
  ['99', 1, undefined, undefined],
  ['1098', 3, 'LJI', '10 9 8'],
  ['x100 999', 3, 'KLAJJJ', 'X 10 M 9 9 9'],
  ['28', 3, undefined, undefined],
  ['20', 2, undefined, undefined],
  ['98', 2, 'JI', '9 8'],
  ['05', 2, 'AF', 'M 5'],
])('reads %j as ends of %i', (text, so, letters, shown) => {
  const keypad = targetKeypad()
  // For two arrows, a number up to 20 passes for a total, so 20 is refused while 98 is read as 9
  // and 8.
  expect(readArrows(text, keypad, so)).toBe(letters)
  if (letters !== undefined) expect(writeArrows(letters, keypad)).toBe(shown)
})

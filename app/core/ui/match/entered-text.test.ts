/*
 * Checks the one line of text that `enteredText` makes of both sides of a match, from arrows, ends
 * or bare scores.
 */
import { expect, test } from 'vitest'
import { enteredText } from './entered-text'

test.each([
  ['X 9 – 10 8', [{ arrows: 'KJ ' }, { arrows: 'LI' }]],
  [
    '28 27 (10) – 27 28 (9)',
    [
      { ends: [28, 27], tiebreak: 'L' },
      { ends: ['27', '28', ''], tiebreak: 'J' },
    ],
  ],
  [
    '5* – 5',
    [
      { score: 5, tie: 1 },
      { score: 5, tie: 0 },
    ],
  ],
  ['0 – DNS 0', [{ score: 0 }, { score: 0, irm: 10 }]],
])('a match was entered as %s', (text, sides) => {
  // The numbers 8 and 9 only complete the sides; the text does not show them.
  expect(enteredText(sides.map((side, index) => ({ matchNo: 8 + index, ...side })))).toBe(text)
})

/*
 * Checks that tie-break letters turn into the values they print and back again, and which field
 * names hold such letters.
 */
import { expect, test } from 'vitest'
import { charsToValues, TIEBREAK_CHAR_FIELD, valuesToChars } from './tiebreak-chars'

test.each([
  ['KL', 'X, 10'],
  ['K?', 'X, ?'],
  ['', ''],
])('shows the letters %j as %j', (chars, values) => {
  expect(charsToValues(chars)).toBe(values)
})

// A capital X alone passes as a letter already, while x is looked up as a value and gives K.
test.each([
  ['X, 10', 'KL'],
  ['x 10', 'KL'],
  ['10+X', 'LK'],
  ['10/10', 'L'],
  ['x', 'K'],
  ['m', 'A'],
  ['X', 'X'],
  [' KL ', 'KL'],
  ['K, L', ''],
  ['', ''],
])('reads the values %j as the letters %j', (values, chars) => {
  expect(valuesToChars(values)).toBe(chars)
})

test('knows a tie-break field by its name', () => {
  expect(
    ['ToGoldsChars', 'TfXNineChars8', 'EvTieBreaker3Chars', 'EvGolds'].map((name) => TIEBREAK_CHAR_FIELD.test(name)),
  ).toEqual([true, true, true, false])
})

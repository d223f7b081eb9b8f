/*
 * Checks that stored settings of any shape are read without an error, that broken parts are
 * dropped, and that reserving and freeing changes a single place.
 */
import { expect, test } from 'vitest'
import { parseBlocked, parseFaceSettings, withBlocked } from './field-settings'

// Lower case and double letters, target 0, target `x` and session 0 are dropped; the label is
// trimmed, and cut at 80 characters.
test.each<[stored: unknown, read: object]>([
  [undefined, {}],
  ['{broken', {}],
  ['[]', {}],
  [
    '{"1":{"3":{"A":" Coach ","a":"no","AB":"no"},"0":{"A":""},"x":{"A":""}},"0":{"1":{"A":""}}}',
    { 1: { 3: { A: 'Coach' } } },
  ],
  [{ 2: { 21: { B: 'x'.repeat(100) } } }, { 2: { 21: { B: 'x'.repeat(80) } } }],
])('reads the reserved places %j', (stored, read) => {
  expect(parseBlocked(stored)).toEqual(read)
})

test('reserves and frees one place, and drops what is empty then', () => {
  const one = withBlocked({}, { session: 1, target: 3, letter: 'b', label: '' })
  expect(one).toEqual({ 1: { 3: { B: '' } } })
  expect(withBlocked(one, { session: 1, target: 3, letter: 'B' })).toEqual({})
  // Each of these spoils one part of a valid place, so the reservations stay as they were.
  for (const place of [{ letter: 'AB' }, { target: 0 }, { session: 0 }]) {
    expect(withBlocked(one, { session: 1, target: 3, letter: 'A', label: 'x', ...place })).toEqual(one)
  }
})

// Numbers out of range are moved to the nearest limit, while an empty margin falls back to 10 and
// an unreadable rate is left out.
test.each<[stored: unknown, rates: object, margin: number]>([
  ['{broken', {}, 10],
  [{ margin: 500 }, {}, 200],
  [{ margin: '12.5' }, {}, 12.5],
  [
    { margin: '', rates: { '5@122': 150, '1@40': -2, '2@40': '0.5', '40cm': 1, '3@40': 'many' } },
    { '5@122': 99, '1@40': 0, '2@40': 0.5 },
    10,
  ],
])('reads the face order settings %j', (stored, rates, margin) => {
  expect(parseFaceSettings(stored)).toEqual({ rates, margin })
})

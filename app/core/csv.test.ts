/*
 * Pins down how a row is split, trimmed and unquoted, and that text kept from running as a formula
 * is read back unchanged.
 */
import { expect, test } from 'vitest'
import { cellsIn, csvOf, plainText } from './csv'

test.each([
  ['', ['']],
  [' a ;b;', ['a', 'b', '']],
  ['"a;b"; "say ""hi""" ;""', ['a;b', 'say "hi"', '']],
  ['""";";5" face;"a" b', ['";', '5" face', 'a b']],
  ['"never ends; ""', ['never ends; "']],
])('the cells of %j', (line, cells) => {
  expect(cellsIn(line, ';')).toEqual(cells)
})

test('cells between tabs may be empty', () => {
  expect(cellsIn('\t"a"\t\t"b\tc"', '\t')).toEqual(['', 'a', '', 'b\tc'])
})

test('a line of nothing but quotes is read at once', () => {
  // A million characters whose quotes all follow a letter, so none opens a cell and the line stays
  // whole.
  const line = 'a"'.repeat(500_000)
  expect(cellsIn(line, ';')).toEqual([line])
})

test.each<[string | number, cell: string]>([
  ['=1+1', "'=1+1"],
  ["'-Ada", "''-Ada"],
  ["'t Hart", "'t Hart"],
  ['1A-2', '1A-2'],
  [-5, '-5'],
])('no program runs %j, and it is read back as it was', (value, cell) => {
  // Cuts off the byte order mark that `csvOf` puts first.
  expect(csvOf([[value]]).slice(1)).toBe(cell)
  expect(plainText(cell)).toBe(String(value))
})

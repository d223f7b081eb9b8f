import { expect, test } from 'vitest'
import { cellsIn } from './csv'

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
  const line = 'a"'.repeat(500_000)
  expect(cellsIn(line, ';')).toEqual([line])
})

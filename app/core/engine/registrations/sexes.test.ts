/*
 * Runs isMan over words from several languages, one row for men and one for all others.
 */
import { expect, test } from 'vitest'
import { isMan } from './sexes'

test.each([
  [true, ['0', 'M', 'm.', ' H ', 'Male', 'homme', 'GARÇON', 'Männlich', 'Mann', 'Varón', 'uomo', 'Mannelijk', 'Homem']],
  [false, ['1', '2', 'F', 'W', 'D', 'Mme', 'Female', 'Femme', 'Frau', 'Mädchen', 'Mujer', 'Donna', 'Meisje', 'Mulher']],
])('%s: a man is what lists name in any of these ways: %j', (expected, named) => {
  // Filtering for wrong answers makes a failure list the very words.
  expect(named.filter((sex) => isMan(sex) !== expected)).toEqual([])
})

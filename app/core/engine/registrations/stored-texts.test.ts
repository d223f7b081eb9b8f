/*
 * Shows which spellings normalizeDisplayText changes: those all in capitals or all in small
 * letters, but no mixed ones and no abbreviations with dots.
 */
import { expect, test } from 'vitest'
import { normalizeDisplayText } from './stored-texts'

test.each([
  ['ARCHERS DU LAC', 'Archers Du Lac'],
  ['archers du lac', 'Archers Du Lac'],
  ['Archers du lac', 'Archers du lac'],
  ["COMPAGNIE D'ARC", "Compagnie D'arc"],
  ['SAINT-ÉTIENNE', 'Saint-Étienne'],
  [' A.S. ARC ', 'A.S. ARC'],
  ['usa', 'USA'],
  [undefined, ''],
])('%j is stored as %j', (typed, stored) => {
  expect(normalizeDisplayText(typed)).toBe(stored)
})

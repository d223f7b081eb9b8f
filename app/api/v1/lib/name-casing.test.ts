/*
 * Checks the recasing of single names first, then which fields of a row it touches.
 */
import { expect, test } from 'vitest'
import { normalizeRow, ucnameFr } from './name-casing'

test.each([
  [' JEAN-PIERRE ', 'Jean-Pierre'],
  ['DE LA FONTAINE', 'De la Fontaine'],
  ['SAINT-JEAN-DE-LUZ', 'Saint-Jean-de-Luz'],
  ['ÉLODIE DESCHAMPS', 'Élodie Deschamps'],
  ["D'ARTAGNAN", "d'Artagnan"],
  ["ARCHERS DE L'ÎLE", "Archers de l'Île"],
  ["O'BRIEN", "O'Brien"],
  ["PRUD'HOMME", "Prud'homme"],
  ['', ''],
])('writes %j as %j', (name, written) => {
  expect(ucnameFr(name)).toBe(written)
})

// McKenzie is not all capitals, EnCode is not a listed column and null is no string, so only
// DUPONT changes.
test('mends only the names of a row, and only those in capitals', () => {
  const row = { EnName: 'DUPONT', EnFirstName: 'McKenzie', EnCode: 'ABC', CoName: null }
  expect(normalizeRow(row)).toEqual({ EnName: 'Dupont', EnFirstName: 'McKenzie', EnCode: 'ABC', CoName: null })
})

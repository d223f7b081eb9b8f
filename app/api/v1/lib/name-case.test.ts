/*
 * Checks that a name in capitals is recased, while mixed case, an empty text and the code column
 * come back as given.
 */
import { expect, test } from 'vitest'
import { normalizeRow } from './name-case'

test.each([
  ['JEAN-PIERRE', 'Jean-Pierre'],
  ['DE LA FONTAINE', 'De la Fontaine'],
  ["ARC CLUB D'ÉPINAL", "Arc Club d'Épinal"],
  ['LES ARCHERS DU VAL DE LOIRE', 'Les Archers du Val de Loire'],
  ['McDonald', 'McDonald'],
  ['', ''],
])('the server writes %j as %j', (given, written) => {
  expect(normalizeRow({ CoName: given, CoCode: 'ABC' })).toEqual({ CoName: written, CoCode: 'ABC' })
})

/*
 * Pins down how names, targets and sort order are written, above all what is shown when a part is
 * blank or zero.
 */
import { expect, test } from 'vitest'
import { archerName, buildOdfShortname, compareText, shortName, targetLabel } from './names'

// Blanks count as missing: the name comes first, then the code, and last the id after a `#`.
test.each([
  [{ EnFirstName: ' Lefèvre ', EnName: 'Anne' }, 'LEFÈVRE Anne'],
  [{ EnFirstName: '', EnName: 'Anne' }, 'Anne'],
  [{ EnFirstName: ' ', EnName: '', EnCode: '0123456A' }, '0123456A'],
  [{ EnFirstName: '', EnName: '', EnCode: ' ', EnId: 7 }, '#7'],
])('%j is %s in a list', (entry, name) => {
  expect(archerName(entry)).toBe(name)
})

test.each([
  ['Lefèvre', 'Jean-Élie', 'LEFÈVRE J.', 'J.E. LEFEVRE'],
  ['Lefèvre', '', 'LEFÈVRE', 'LEFEVRE'],
])('%s, %s is %s where it is narrow, and %s in international results', (familyName, givenName, short, odf) => {
  expect(shortName(familyName, givenName)).toBe(short)
  expect(buildOdfShortname(familyName, givenName)).toBe(odf)
})

// A positive `QuTarget` wins over the old number. Otherwise up to three digits at the end of that
// count: 2005 is read as 005 and gives 5, while 2000A gives target 0 and so no label.
test.each([
  [12, 'a', '', '12A'],
  [12, '', '10013B', '12'],
  [0, '', '1012a', '12A'],
  [0, '', '2005', '5'],
  [0, '', '2000A', ''],
  [0, '', 'A12', ''],
  [0, '', '', ''],
])('target %s%s, or %j, is %j', (QuTarget, QuLetter, QuTargetNo, label) => {
  expect(targetLabel({ QuTarget, QuLetter, QuTargetNo })).toBe(label)
})

test('names are looked up without their accents, and numbers by their size', () => {
  expect(compareText('Élie', 'elie')).toBe(0)
  // Sorting by character codes would put S10 before S2 and élan last.
  expect(['S10', 'S2', 'élan', 'Fabre'].toSorted(compareText)).toEqual(['élan', 'Fabre', 'S2', 'S10'])
})

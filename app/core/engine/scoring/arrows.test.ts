/*
 * Checks how arrow letters are scored, cleaned, encoded from print and weighed in a shoot-off,
 * with lower case for doubtful arrows.
 */
import { expect, test } from 'vitest'
import {
  arrowValueSO,
  decodeShootOff,
  encodeArrowsToLetters,
  encodeLetterFromPrint,
  normalizeArrowString,
  resolveTargetFaceLetters,
  scoreArrowString,
} from './arrows'

// A miss counts among the hits but not in arrowCount, so KLJA has 4 and 3. The last row adds 15 +
// 20 + 16 + 10.
test.each([
  ['KLJA', { score: 29, hits: 4, gold: 2, xnine: 1, arrowCount: 3 }],
  ['kLJA', { score: 29, hits: 4, gold: 2, xnine: 1, arrowCount: 3 }],
  [' S T U 0 ', { score: 0, hits: 0, gold: 0, xnine: 0, arrowCount: 0 }],
  ['9V3]', { score: 61, hits: 4, gold: 0, xnine: 0, arrowCount: 4 }],
])('scores %j', (arrows, score) => {
  expect(scoreArrowString(arrows)).toEqual(score)
})

test('counts the golds and X/9 of the letters that the competition chose', () => {
  expect(scoreArrowString('KLJJ', 'j', 'kl')).toMatchObject({ gold: 2, xnine: 2 })
})

test.each([
  ['ko x', 0, 'KO X'],
  ['ko x', 6, 'KO X  '],
  ['ko x', 2, 'KO'],
  ['0S]é', 0, '  ] '],
])('normalises %j to a length of %i', (value, length, arrows) => {
  expect(normalizeArrowString(value, length)).toBe(arrows)
})

test.each([
  ['X', 'K'],
  ['10', 'L'],
  ['m', 'A'],
  ['7*', 'h'],
  ['IX', 'R'],
  ['15', '9'],
  ['16', 'W'],
  ['10$', ']'],
  ['', ' '],
  ['ten', ' '],
])('encodes %j as %j', (value, arrow) => {
  expect(encodeLetterFromPrint(value)).toBe(arrow)
})

test('a face decides which letter a value stands for', () => {
  const face = resolveTargetFaceLetters({ TarId: 9, B_size: 0, H_size: '20', Q_size: 4, '3_size': 8 })
  expect(face).toEqual(new Set(['A', 'H', 'Q', '3']))
  // Without the face, X would give K and 16 would give W, the first in the alphabet. The face has
  // no J, so 9 falls back on it. A digit has no lower case, so the star on 16 leaves no mark.
  expect(encodeArrowsToLetters(['X', '16*', '7', 'M', '9'], face)).toBe('Q3HAJ')
  expect(resolveTargetFaceLetters(undefined)).toBeNull()
})

test.each([
  ['K', 1, true, 'X+'],
  ['jL ', 1, true, '9,10+'],
  ['JIHKKL', 3, false, '24,30'],
  ['', 1, false, ''],
])('shows the shoot-off %j in ends of %i', (arrows, end, closest, decoded) => {
  expect(decodeShootOff(arrows, end, closest)).toBe(decoded)
})

test('weighs shoot-off arrows', () => {
  expect(arrowValueSO('kL')).toEqual({ points: 20, weight: 205, doubtful: 1, inner: 1 })
  // Naming the letters makes L count as well, though it prints 10.
  expect(arrowValueSO('KL', 'KL').inner).toBe(2)
})

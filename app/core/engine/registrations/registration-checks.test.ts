/*
 * Tests `checkRegistrations` on rows built in memory, with no database. The first test looks only
 * at the proposed changes to `EnIndFEvent`, the second at the remaining groups of findings. `row`
 * yields an archer who is placed and complete, so each case spells out just what deviates.
 */
import { expect, test } from 'vitest'
import { type CheckedRegistration, checkRegistrations } from './registration-checks'

const row = (EnId: number, QuSession: number, values: Partial<CheckedRegistration> = {}): CheckedRegistration => ({
  EnId,
  EnCode: '1A',
  EnFirstName: 'Weber',
  EnName: 'Anne',
  CoCode: '',
  EnAthlete: 1,
  EnIndFEvent: 0,
  EnStatus: 0,
  unknownCodes: [],
  EnDivision: 'CL',
  EnAgeClass: 'S1F',
  EnClass: 'S1F',
  QuSession,
  QuTarget: EnId,
  QuLetter: 'A',
  ...values,
})
const FINALS = { EnIndFEvent: 1 }

test.each([
  ['the first shoot alone', [row(1, 1, FINALS), row(2, 2)], []],
  [
    'the second',
    [row(2, 2, FINALS), row(1, 1)],
    [
      { enId: 1, value: 1 },
      { enId: 2, value: 0 },
    ],
  ],
  ['none, by choice', [row(1, 1), row(2, 2)], []],
  ['shoots of two categories', [row(1, 1, FINALS), row(2, 2, { ...FINALS, EnDivision: 'CO' })], []],
])('finals after %s', (_, rows, changes) => {
  expect(checkRegistrations(rows).finals).toEqual(changes)
})

test('whoever is doubled, incomplete or misplaced is named, archers alone', () => {
  const rows = [
    row(1, 1),
    row(2, 1, { EnDivision: 'CO' }),
    row(3, 2, { EnCode: '2B', EnClass: '', unknownCodes: [''] }),
    row(4, 2, { EnCode: '3C', QuTarget: 0 }),
    row(5, 3, { EnCode: '4D', QuTarget: 7 }),
    row(6, 3, { EnCode: '5E', QuTarget: 7, QuLetter: 'a' }),
    row(7, 3, { EnCode: '6F', QuTarget: 7, EnAthlete: 0, EnDivision: '' }),
    row(10, 4, { EnCode: '7G', QuTarget: 0, EnStatus: 6 }),
    // Two who have no licence are two.
    row(8, 3, { EnCode: '' }),
    row(9, 3, { EnCode: ' ' }),
  ]
  const { finals, ...found } = checkRegistrations(rows)
  // The ids come out in the order of the returned object: doubled, incomplete, unplaced, crowded.
  // `flat` opens the groups of the first and last. Targets 7 A and 7 a count as one place, so 5
  // and 6 are crowded.
  const ids = Object.values(found).map((group) => group.flat().map(({ EnId }) => EnId))
  expect(ids).toEqual([[1, 2], [3], [4], [5, 6]])
})

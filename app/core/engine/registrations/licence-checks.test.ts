/*
 * Checks how entries are compared with the licences of a base: which differences are reported,
 * which licence is used for an archer, and who is reported as missing. Each case starts from an
 * entry and a licence that agree and changes only the values it is about.
 */
import { expect, test } from 'vitest'
import { rowOf } from '../../db/rows'
import { Entries, LookUpEntries } from '../../db/schema/participants'
import { type CheckedEntry, compareWithLicences } from './licence-checks'

const entry = (values: Partial<CheckedEntry> = {}): CheckedEntry => ({
  ...rowOf(Entries, { EnId: 1, EnCode: '1A', EnFirstName: 'Weber', EnName: 'Anne', EnDivision: 'CL', EnClass: 'S1F' }),
  CoCode: '13ABC',
  ...values,
})
/**
 * Capitals, the space at the end and the small letters of the club differ from the entry on
 * purpose; they must not count as differences.
 */
const licence = (values: Partial<ReturnType<typeof rowOf<typeof LookUpEntries>>> = {}) =>
  rowOf(LookUpEntries, { LueCode: '1A', LueFamilyName: 'WEBER ', LueName: 'Anne', LueCountry: '13abc', ...values })

const options = { lastDay: '2026-05-17', baseSize: 1 }

// The last day is 2026-05-17. A licence that ends the day before gives status 5 against the
// entry's 0, while one that ends on that very day still covers it.
test.each([
  ['the same in another spelling', {}, []],
  ['what one of both leaves empty', { LueCountry: '', LueClass: '' }, []],
  [
    'other names and a club',
    { LueName: 'Anna', LueCountry: '13XYZ' },
    [
      { field: 'givenName', entry: 'Anne', base: 'Anna' },
      { field: 'club', entry: '13ABC', base: '13XYZ' },
    ],
  ],
  [
    'a licence that ends before the last day',
    { LueStatusValidUntil: '2026-05-16' },
    [{ field: 'status', entry: 0, base: 5, until: '2026-05-16' }],
  ],
  ['one that ends on it', { LueStatusValidUntil: '2026-05-17' }, []],
])('differences: %s', (_, values, diffs) => {
  const { rows } = compareWithLicences([entry()], [licence(values)], options)
  expect(rows.flatMap((row) => row.diffs)).toEqual(diffs)
})

test('who has withdrawn is not asked to shoot', () => {
  expect(compareWithLicences([entry({ EnStatus: 6 })], [licence()], options).rows).toEqual([])
})

test('the licence for the archer’s own category counts, else his main one, and each archer once', () => {
  // The main licence stands first, so the CL entry finds its own by the category and not by the
  // order of the list.
  const licences = [
    licence({ LueDivision: 'CO', LueClass: 'S1F', LueName: 'Main', LueDefault: 1 }),
    licence({ LueDivision: 'CL', LueClass: 'S1F' }),
  ]
  const other = entry({ EnId: 2, EnDivision: 'BB' })
  // Both entries have the code 1A, so they count as one archer and the first of them is compared.
  // It is in CL and agrees with its own licence.
  expect(compareWithLicences([entry(), other], licences, options)).toMatchObject({ checked: 1, rows: [] })
  // Now the BB entry comes first. It has no licence of its own category and is held against the
  // main one, which differs in given name and division but not in class.
  expect(compareWithLicences([other, entry()], licences, options).rows).toMatchObject([
    { enId: 2, name: 'WEBER Anne', diffs: [{ base: 'Main' }, { base: 'CO' }] },
  ])
})

test('nobody is missing in a base that holds nothing', () => {
  // The list of licences is empty both times; only the size of the base tells an unknown archer
  // from a base that was never filled.
  const missing = (baseSize: number) => compareWithLicences([entry()], [], { baseSize }).missing
  expect([missing(0), missing(5)]).toEqual([[], [{ code: '1A', name: 'WEBER Anne' }]])
})

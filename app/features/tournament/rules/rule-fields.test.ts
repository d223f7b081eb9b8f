/*
 * Checks the way from stored columns to form values and back, above all for scoring letters, where
 * several letters print the same value.
 */
import { expect, test } from 'vitest'
import { changeOf, valuesOf } from './rule-fields'

const GROUPS = [
  {
    fields: [
      { name: 'EvGoldsChars', label: '', control: 'text' as const },
      { name: 'EvQualBestOfDistances', label: '', control: 'number' as const },
      { name: 'MarwenDivisions', label: '', control: 'codes' as const },
    ],
  },
]
const STORED = { EvGoldsChars: 'YG', EvQualBestOfDistances: 0, MarwenDivisions: 'CO,CL' }
const SHOWN = valuesOf(GROUPS, STORED)

test('shows the values of the arrows that count', () => {
  expect(SHOWN).toEqual({ EvGoldsChars: 'X, 6', EvQualBestOfDistances: 0, MarwenDivisions: ['CO', 'CL'] })
})

// Each row gives a name, what is typed over SHOWN, and the fields expected to be sent; an empty
// object means that nothing counts as changed.
test.each([
  ['nothing', {}, {}],
  ['codes in another order', { MarwenDivisions: ['CL', 'CO'] }, {}],
  ['a number that is taken out', { EvQualBestOfDistances: null }, { EvQualBestOfDistances: '' }],
  ['the X of this face alone', { EvGoldsChars: 'X' }, { EvGoldsChars: 'Y' }],
  ['values', { EvGoldsChars: '10+6' }, { EvGoldsChars: 'LG' }],
  ['letters', { EvGoldsChars: 'GF' }, { EvGoldsChars: 'GF' }],
])('sends %s as the store takes it', (_what, typed, fields) => {
  // The old values are expected in the store's own form, so YG and not "X, 6".
  const was = Object.fromEntries(Object.keys(fields).map((name) => [name, STORED[name as keyof typeof STORED]]))
  expect(changeOf({ ...SHOWN, ...typed }, SHOWN, STORED)).toEqual({ fields, was })
})

// Nothing is stored here, so no letter that prints X can be preferred, unlike the Y above.
test('a lone X on a new item is the ten of the outdoor face, not the letter', () => {
  expect(changeOf({ ToXNineChars: 'X' }, {}, {}).fields).toEqual({ ToXNineChars: 'K' })
})

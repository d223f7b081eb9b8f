/*
 * Checks when isOver calls a match decided, on sides written as strings of end totals.
 */
import { expect, test } from 'vitest'
import { isOver } from './match-progress'

/**
 * ''.split(' ') would give one end of 0, so empty text is turned into no ends.
 */
const side = (ends: string, irm = 0) => ({ ends: ends ? ends.split(' ').map(Number) : [], irm })
const SETS = { ends: 4, mostAnEnd: 60, isOfSets: true }
const TOTAL = { ...SETS, isOfSets: false }

// At 180 to 120 with one end left, the gap of 60 can still be levelled; at 180 to 119 it cannot.
test.each([
  ['one end of four', SETS, '55', '50', false],
  ['three sets to none', SETS, '55 55 55', '50 50 50', true],
  ['two sets to none, which can be made up for', SETS, '55 55', '50 50', false],
  ['all ends', SETS, '55 50 55 50', '50 55 50 55', true],
  ['a lead that one end can make up for', TOTAL, '60 60 60', '50 50 20', false],
  ['a lead that it cannot', TOTAL, '60 60 60', '50 50 19', true],
  ['an end that only one side has', TOTAL, '50 50 50 50', '50 50 50', false],
])('%s', (_name, format, one, other, expected) => {
  expect(isOver([side(one), side(other)], format)).toBe(expected)
})

test('a status ends a match at once', () => {
  expect(isOver([side('', 10), side('')], SETS)).toBe(true)
})

/*
 * Checks only the sign of what `compareVersions` returns; `v2.0` sorts below 1.0 because `v2`
 * reads as 0.
 */
import { expect, test } from 'vitest'
import { compareVersions } from './versions'

test.each([
  ['1.2.10', '1.2.9', 1],
  ['1.2', '1.2.0', 0],
  ['1.2.3-beta.1', '1.2.3', 0],
  ['1.2.3+5', '1.2.3', 0],
  ['v2.0', '1.0', -1],
  [undefined, '0.0.0', 0],
  ['0.9.9', '0.10.0', -1],
])('%j against %j', (left, right, sign) => {
  expect(Math.sign(compareVersions(left, right))).toBe(sign)
})

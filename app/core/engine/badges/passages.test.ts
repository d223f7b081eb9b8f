/*
 * Checks isInside with passages written as short texts, each paired with whether somebody is
 * inside at the end.
 */
import { expect, test } from 'vitest'
import { isInside } from './passages'

test.each([
  ['hall+', true],
  ['hall+ hall-', false],
  ['hall+ field+ field-', true],
  ['hall+ field+ field- hall-', false],
  // A badge is read twice.
  ['hall+ hall+ hall-', false],
  ['hall+ hall- hall- hall+', true],
  ['hall+ field+ field- field-', true],
  ['hall+ field+ field- hall+ hall-', false],
  // One of the ways was taken past the reader.
  ['hall- hall+', true],
  ['hall+ field+ hall+ hall-', false],
  ['hall+ door- hall+', true],
  ['hall- door+ hall-', false],
])('after %s, somebody is inside: %s', (passed, isThere) => {
  // "hall+" becomes the gate hall with direction 1; whatever does not end in a plus counts as
  // leaving, with -1.
  const passages = passed.split(' ').map((passage) => ({
    gate: passage.slice(0, -1),
    direction: passage.endsWith('+') ? 1 : -1,
  }))
  expect(isInside(passages)).toBe(isThere)
})

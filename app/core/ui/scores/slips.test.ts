/*
 * Checks when `replacedQuestion` asks and about which numbers: the translator here answers its
 * values as JSON, so a row compares what was typed and what it would replace, not the wording.
 */
import { expect, test } from 'vitest'
import { replacedQuestion } from './slips'

const i18n = { t: (_key: string, values?: unknown) => JSON.stringify(values) }

// 98 is shorter than 105 as well, but not below its half, 52.5.
test.each([
  ['a stray key', { text: '5', was: 285 }, 285],
  ['a digit left out', { text: '28', was: 285 }, 285],
  ['a refused number, however near', { text: '263', was: 0, refused: '2633' }, '2633'],
  ['a correction', { text: '98', was: 105 }, undefined],
  ['other golds', { text: '3', was: 12 }, undefined],
  ['a number where there was none', { text: '5', was: 0 }, undefined],
  ['a score that is taken back', { text: '', was: 285 }, undefined],
])('asks about %s, or not', (_name, number, refused) => {
  const question = replacedQuestion('2B', [undefined, number], i18n)
  expect(question && JSON.parse(question)).toEqual(refused && { name: '2B', typed: number.text, refused })
})

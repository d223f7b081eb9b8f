/*
 * Checks how rule text is parsed and written back, how patterns meet competition codes, and which
 * level wins.
 */
import { expect, test } from 'vitest'
import { levelFor, matchesPattern, readFeatureRules, writeFeatureRules } from './access-rules'

test('rules are read from any text that Ianseo may hold, and written without repetition', () => {
  // Level 9 is clamped to 2, the blank item and `14|marwen` fall away for having fewer than three
  // parts, and x is read as feature 0.
  const rules = readFeatureRules(' 5||9 # #14| marwen.results |1|#14|marwen#5||2#x||1')
  expect(rules).toEqual([
    { feature: 5, subFeature: '', level: 2 },
    { feature: 14, subFeature: 'marwen.results', level: 1 },
    { feature: 5, subFeature: '', level: 2 },
    { feature: 0, subFeature: '', level: 1 },
  ])
  // The separators inside this subfeature would read back as a second rule, so the writer leaves
  // it out.
  const smuggled = { feature: 1, subFeature: 'x|1#14|marwen', level: 2 } as const
  expect(writeFeatureRules([...rules, smuggled])).toBe('5||2#14|marwen.results|1')
})

test.each([
  ['', 'T27', true],
  ['*', '', true],
  ['t27', 'T27 ', true],
  ['T27', 'T270', false],
  ['t2*', 'T27', true],
  ['T2%', 'T37', false],
  ['T27', '', false],
])('the pattern %j fits the code %j: %j', (pattern, code, fits) => {
  expect(matchesPattern(pattern, code)).toBe(fits)
})

test.each([
  ['marwen.results', 'T27', 2],
  ['marwen.results', 'T28', 1],
  ['marwen.results', '', 1],
  ['marwen.results', undefined, 2],
  ['marwen.finals', 'T27', 0],
])('the level on %s for the code %j is %i', (subFeature, code, level) => {
  // T27 meets both patterns and takes the higher level, 2; the empty code meets only `*` and gets
  // 1.
  const rules = [
    { pattern: '*', featureRules: readFeatureRules('14|marwen.results|1#5||2') },
    { pattern: 'T27', featureRules: readFeatureRules('14|marwen.results|2') },
  ]
  expect(levelFor(rules, 14, subFeature, code)).toBe(level)
})

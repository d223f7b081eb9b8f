/*
 * Checks that changing one part of a competition rule leaves its pattern and its other parts
 * alone.
 */
import { expect, test } from 'vitest'
import { readFeatureRules, writeFeatureRules } from '../../core/engine/access/access-rules'
import { levelOn, withLevel } from './acl-rules'

test.each([
  ['a new level', 2, '9|accreditation|2#5||1#3|pEntries|2'],
  ['no access', 0, '9|accreditation|2#5||1'],
] as const)('%s leaves the rules for everything else as they are', (_what, level, features) => {
  // The changed part is taken out and added at the end, so its new level comes last. Level 0 adds
  // nothing, and levelOn still answers 0.
  const rule = { pattern: 'T27*', featureRules: readFeatureRules('9|accreditation|2#3|pEntries|1#5||1') }
  const changed = withLevel(rule, { feature: 3, subFeature: 'pEntries' }, level)
  expect([changed.pattern, writeFeatureRules(changed.featureRules)]).toEqual(['T27*', features])
  expect(levelOn(changed, { feature: 3, subFeature: 'pEntries' })).toBe(level)
})

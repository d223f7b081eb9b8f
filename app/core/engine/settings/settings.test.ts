/*
 * Checks how stored setting texts are normalized, and how brand keys left by an earlier version
 * feed into the accent colour.
 */
import { expect, test } from 'vitest'
import { migrateLegacyBrandKeys, normalizeSettings, type SettingKey } from './settings'

// Numbers are read leniently: 12.7 gives 12, -4 is raised to 1 for the interval, and a word gives
// 15. Colours ignore case and outer spaces, but text sizes must match in case.
test.each<[SettingKey, string, unknown]>([
  ['patrolGap', 'yes', true],
  ['patrolGap', ' ON ', true],
  ['showClubCode', 'no', false],
  ['showClubCode', '', false],
  ['inscriptionsAutoSyncIntervalMinutes', '-4', 1],
  ['inscriptionsAutoSyncIntervalMinutes', 'often', 15],
  ['inscriptionsAutoSyncIntervalMinutes', '12.7', 12],
  ['arrowsPerEnd', ' -3 arrows', -3],
  ['accentColor', ' Blue ', 'blue'],
  ['accentColor', 'pink', 'auto'],
  ['textSize', 'extraLarge', 'extraLarge'],
  ['textSize', 'extralarge', 'default'],
  ['Competition.DefaultRulesProfile', ' fr ', 'FR'],
  ['Competition.DefaultRulesProfile', ' ', 'FR'],
  ['currency', '', ''],
])('%s stored as %j reads as %j', (key, stored, value) => {
  expect(normalizeSettings({ [key]: stored })[key]).toBe(value)
})

// The old accent fills in only where the new one is missing or empty. With an old primary colour
// beside it, the result is auto.
test.each([
  [{ brandAccentColor: ' Green ' }, 'green'],
  [{ brandAccentColor: 'green', accentColor: '' }, 'green'],
  [{ brandAccentColor: 'green', accentColor: 'blue' }, 'blue'],
  [{ brandPrimaryColor: '#123456', brandAccentColor: 'green' }, 'auto'],
])('an earlier version left %j: the accent is %s', (stored, accent) => {
  expect(normalizeSettings(migrateLegacyBrandKeys(stored)).accentColor).toBe(accent)
})

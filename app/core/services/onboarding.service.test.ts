/*
 * Tests the onboarding state as a round trip through one string: both mocked ways of saving write
 * `onboardingState`, and `getSettings` reads it back. A fake clock makes the stored times exact.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Settings } from '../engine/settings/settings'
import { createOnboardingService } from './onboarding.service'

let onboardingState = ''
const setSetting = vi.fn(async (_key: string, value: unknown) => {
  onboardingState = String(value)
  return {} as Settings
})
const change = vi.fn(async (values: Partial<Settings>) => {
  onboardingState = String(values.onboardingState)
})
const onboarding = createOnboardingService({
  getSettings: () => ({ onboardingState }) as Settings,
  setSetting,
  change,
})
const LABEL = { label: 'Get Marwen ready' }

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2027-03-06T08:00:00Z') })
  onboardingState = ''
  vi.clearAllMocks()
})

// Only a real `true` completes the state, so the text "true" does not. Version 0 falls back to 1
// and the text "2" becomes 2, while text that holds no record gives the defaults.
test.each([
  ['', { completed: false, firstShownAt: '', version: 1 }],
  ['no JSON', { completed: false }],
  ['null', { completed: false }],
  ['{"completed":"true","version":0}', { completed: false, version: 1 }],
  [
    '{"completed":true,"completedAt":"2026-09-01","version":"2"}',
    { completed: true, completedAt: '2026-09-01', version: 2 },
  ],
])('reads %j', (stored, state) => {
  onboardingState = stored
  expect(onboarding.getState()).toMatchObject(state)
})

test('opens at every start until it is finished, and remembers when', async () => {
  await onboarding.markShown(LABEL)
  vi.setSystemTime('2027-03-07T08:00:00Z')
  // The first showing is already noted, so this call returns early and 6 March stays.
  await onboarding.markShown(LABEL)
  expect(onboarding.shouldShowOnStartup()).toBe(true)
  await onboarding.complete()
  expect(onboarding.shouldShowOnStartup()).toBe(false)
  await onboarding.replay()
  // `markShown` saved once through `change`; `complete` and `replay` each went through
  // `setSetting`.
  expect([change.mock.calls.length, setSetting.mock.calls.length]).toEqual([1, 2])
  expect(JSON.parse(onboardingState)).toEqual({
    completed: true,
    firstShownAt: '2027-03-06T08:00:00.000Z',
    completedAt: '2027-03-07T08:00:00.000Z',
    lastReplayAt: '2027-03-07T08:00:00.000Z',
    version: 1,
  })
})

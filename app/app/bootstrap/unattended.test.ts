// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest'
import { startAgainIfUnattended } from './unattended'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

// Only the first address counts as a screen in the hall; at the second, the function returns
// without ever asking the database.
test.each([
  ['#/display?channel=2&competition=1', 1],
  ['#/display?tournamentId=1', 0],
])('at %s, a page that could not start does so once the database answers', async (hash, reloads) => {
  vi.useFakeTimers()
  const reload = vi.fn()
  vi.stubGlobal('location', { hash, reload, href: 'http://localhost/' })
  vi.stubGlobal('__MARWEN_RUNTIME__', 'desktop')
  let initialized = false
  vi.stubGlobal('desktopAPI', { db: { health: async () => ({ initialized }) } })

  const started = startAgainIfUnattended()
  // With a pause of 10 seconds, this covers about six failed checks.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(reload).not.toHaveBeenCalled()
  initialized = true
  // One more pause is enough for the next check to succeed.
  await vi.advanceTimersByTimeAsync(10_000)
  await started
  expect(reload).toHaveBeenCalledTimes(reloads)
})

// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ApiClient } from '../../http/api-client'
import type { I18n } from '../../i18n/i18n'
import { mountPrerequisitesScreen } from './prerequisites-screen'

// The screen asks on an interval, so the test moves the clock instead of waiting.
beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test('a phone that was opened without a network goes on once the server answers', async () => {
  document.body.innerHTML = '<div id="app"></div>'
  const get = vi.fn().mockRejectedValue(new TypeError('Failed to fetch'))
  const onRetry = vi.fn()
  mountPrerequisitesScreen({
    mountElementId: 'app',
    apiClient: { get } as Pick<ApiClient, 'get'>,
    i18n: { t: (_key: string, text: string) => text, getLocale: () => 'en' } as I18n,
    result: { ok: false, reason: 'unreachable', failed: [] },
    onRetry,
  })
  // Four pauses of five seconds pass, and each request is rejected.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(onRetry).not.toHaveBeenCalled()
  // The same answer serves both requests: `online` is a boolean, and without `ok: false` no check
  // counts as failed.
  get.mockResolvedValue({ ok: true, data: { online: true } })
  await vi.advanceTimersByTimeAsync(20_000)
  // Three more pauses follow the first success, so this also proves that the asking has stopped.
  expect(onRetry).toHaveBeenCalledOnce()
})

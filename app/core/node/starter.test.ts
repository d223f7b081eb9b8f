/*
 * Checks that `onStarterGone` calls back at once where the channel to the starter is already
 * closed.
 */
import { expect, test, vi } from 'vitest'

test('a program whose starter had ended before it listened for that ends too', async () => {
  const env = { MARWEN_STARTER: '1' }
  // Stubbed before the import, because the module looks for its starter only once, while it loads.
  vi.stubGlobal('process', { env, send: () => true, connected: false, on: () => {} })
  const { onStarterGone } = await import('./starter')
  const end = vi.fn()
  onStarterGone(end)
  vi.unstubAllGlobals()
  expect(end).toHaveBeenCalled()
})

// @vitest-environment jsdom
import { expect, test } from 'vitest'
import type { DatabaseHealth, HostInfo } from '../platform/desktop-api'
import { createShellHealthService } from './shell-health.service'
import type { UpdateState } from './update.service'

/**
 * The casts let these fakes carry just the fields that the test compares.
 */
const platform = { getAppInfo: async () => ({ appVersion: '1.2.3' }) as HostInfo }
const updateService = { getState: () => ({ hasUpdate: false }) as UpdateState }
const health = { initialized: true, dbPath: '/data/marwen.sqlite' } as DatabaseHealth

// With a client, its own health report comes back as it is. With null the status is put together
// from the window, where jsdom has neither a desktop bridge nor a runtime marker: hence false and
// the fallback 'web'.
test.each([
  ['desktop', { health: async () => health }, health],
  ['web', null, { runtime: 'web', initialized: false, bridgeAvailable: false, runtimeMarker: 'web' }],
] as const)('tells how the %s edition is', async (runtime, sqliteClient, dbStatus) => {
  const { getStatus } = createShellHealthService({ runtime, platform, sqliteClient, updateService })
  expect(await getStatus()).toEqual({
    runtime,
    platformInfo: { appVersion: '1.2.3' },
    dbStatus,
    updateState: { hasUpdate: false },
  })
})

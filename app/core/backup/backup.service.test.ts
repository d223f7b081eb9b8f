/*
 * Checks which calls the backup service makes to the desktop host, under various stored settings.
 * `open` puts a recording host on `window` and an in-memory settings store behind the service, and
 * each test then compares the recorded calls or the stored settings.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { ApiClient } from '../http/api-client'
import { createBackupService } from './backup.service'

// Each `open` replaces `window`, which must not outlast its test.
afterEach(() => vi.unstubAllGlobals())

function open(stored?: object) {
  // Holds name and payload in the order of the calls, so the tests check the sequence, too.
  const calls: unknown[][] = []
  const answering = (name: string) => async (payload: unknown) => calls.push([name, payload])
  const names = ['create', 'createRecoveryKit', 'cleanup', 'restore']
  vi.stubGlobal('window', { desktopAPI: { backup: Object.fromEntries(names.map((name) => [name, answering(name)])) } })
  // One value for all keys, enough as long as the service stores a single setting.
  let settings: unknown = stored
  const settingsService = {
    get: async () => settings,
    async set(_key: string, value: unknown) {
      settings = value
    },
  }
  return { calls, service: createBackupService({ runtime: 'desktop', apiClient: {} as ApiClient, settingsService }) }
}

const automatic = { reason: 'auto_startup' }

// The copy comes first, then the kit, and the cleanup last. `keepLast` is made a usable number:
// '3' becomes 3, and -1 is raised to 1, so that the newest copy survives. Nothing at all is called
// where copies or those at start-up are switched off.
test.each([
  [
    undefined,
    [
      ['create', automatic],
      ['createRecoveryKit', automatic],
      ['cleanup', { keepLast: 10 }],
    ],
  ],
  [
    { createRecoveryKit: false, keepLast: '3' },
    [
      ['create', automatic],
      ['cleanup', { keepLast: 3 }],
    ],
  ],
  [
    { createRecoveryKit: false, keepLast: -1 },
    [
      ['create', automatic],
      ['cleanup', { keepLast: 1 }],
    ],
  ],
  [{ onStartup: false }, []],
  [{ enabled: false, keepLast: null }, []],
])('with the settings %j, a start does %j', async (stored, done) => {
  const { service, calls } = open(stored)
  await service.runStartupBackupIfEnabled()
  expect(calls).toEqual(done)
})

test('a changed setting leaves the others as they were', async () => {
  const { service } = open({ onStartup: false })
  // Only `keepLast` is given: `onStartup` must survive from the store, and `enabled` comes from
  // the defaults.
  await service.setBackupSettings({ keepLast: 5 })
  expect(await service.getBackupSettings()).toMatchObject({ enabled: true, onStartup: false, keepLast: 5 })
})

test('a host without copies fails each call, and no start', async () => {
  const { service } = open()
  // Takes the host away after the service was built, so the service has to look for it at each
  // call.
  vi.stubGlobal('window', {})
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  await expect(service.createBackup()).rejects.toThrow('Backup IPC not available. Are you running on desktop?')
  // Would reject and fail the test if the error were passed on; it is only logged, so that
  // start-up goes on.
  await service.runStartupBackupIfEnabled()
  expect(log).toHaveBeenCalledWith('[backup] Startup backup failed:', expect.stringContaining('not available'))
})

import { statSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { useFolder } from '../../../../tests/support/folder'
import { openBrowserSessions, type SessionEntries } from './browser-sessions'

const folder = useFolder()
const file = join(folder, 'data/sessions.sqlite')
const ENTRIES: SessionEntries = {
  AUTH_User: 'anna',
  AUTH_Pwd: '$2y$10$x',
  AUTH_ENABLE: 1,
  AUTH_ROOT: 0,
  tenant: 'default',
}

afterEach(() => {
  vi.useRealTimers()
})

test('a session serves every process of the server until it has been idle for a week', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const [one, other] = [openBrowserSessions(file), openBrowserSessions(file)]
  await one.write('id', ENTRIES)
  for (let day = 0; day < 3; day++) {
    vi.advanceTimersByTime(4 * 86_400_000)
    expect(await other.read('id')).toEqual(ENTRIES)
  }
  vi.advanceTimersByTime(8 * 86_400_000)
  expect(await other.read('id')).toBeUndefined()
  expect(statSync(file).mode & 0o077).toBe(0)
  one.close()
  other.close()
})

/*
 * Runs the session store against a real SQLite file, deleted before each test so that no session
 * carries over. The tests also reach that file from outside the store, through a second connection
 * or plain file calls, to bring about a failed renewal or a damaged file. Where time matters, only
 * Date is faked, so days pass without waiting.
 */
import { existsSync, rmSync, statSync, truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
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

beforeEach(() => rmSync(file, { force: true }))
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('a session serves every process of the server until it has been idle for a week', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const [one, other] = [openBrowserSessions(file), openBrowserSessions(file)]
  await one.write('id', ENTRIES)
  // Each gap of 4 days is within the 7 that a session may idle, and each read renews it; without
  // renewal the second read, on day 8, would find nothing.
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

test('a session that cannot be renewed can still be read', async () => {
  const sessions = openBrowserSessions(file)
  await sessions.write('id', ENTRIES)
  new Sqlite(file).exec("CREATE TRIGGER full BEFORE UPDATE ON Sessions BEGIN SELECT RAISE(FAIL, 'full'); END").close()
  // Two hours on, the last use is more than an hour old, so the read tries to renew it and runs
  // into the trigger.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * 3_600_000 })
  expect(await sessions.read('id')).toEqual(ENTRIES)
  sessions.close()
})

test.each([
  ['is no database', () => writeFileSync(file, 'no database at all'.repeat(100))],
  ['lost its end', () => truncateSync(file, 5000)],
])('a file that %s is put aside', async (_, damage) => {
  const before = openBrowserSessions(file)
  await before.write('id', ENTRIES)
  before.close()
  damage()
  const say = vi.spyOn(console, 'error').mockImplementation(() => {})
  const sessions = openBrowserSessions(file)
  expect(await sessions.read('id')).toBeUndefined()
  await sessions.write('id', ENTRIES)
  expect(await sessions.read('id')).toEqual(ENTRIES)
  expect(say).toHaveBeenCalledWith(expect.stringContaining(file))
  expect(existsSync(`${file}.damaged`)).toBe(true)
  sessions.close()
})

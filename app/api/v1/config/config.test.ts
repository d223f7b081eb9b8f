/*
 * Exercises the configuration reader, the writer of the local file and the databases opened from
 * its settings, on real files in a temporary folder. Before each test a new folder, database
 * object and reader are put into three shared variables. A test typically writes JSON with
 * `configure`, reads it back through `readConfig` and hands the result to `databases.tenant`. Some
 * tests close `databases` and put a new object in its place, as a restart would; the cleanup then
 * closes whichever one stands there last.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, inject, test, vi } from 'vitest'
import { changeConfig, createConfigReader } from './config'
import { createDatabases } from './databases'

let folder: string
let databases: ReturnType<typeof createDatabases>
let readConfig: ReturnType<typeof createConfigReader>

/**
 * Replaces the whole text. The reader notices by inode, size and modification time, so a text of
 * another length counts as a change even within one clock tick.
 */
const configure = (text: string) => writeFileSync(join(folder, 'config/app.local.json'), text)

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'marwen-'))
  mkdirSync(join(folder, 'config'))
  databases = createDatabases(folder)
  readConfig = createConfigReader(join(folder, 'config/app.local.json'))
})
// The databases close before the folder goes, because their files lie in it. Stubbed variables are
// taken back so that a store path does not reach the next test.
afterEach(async () => {
  vi.unstubAllEnvs()
  await databases.close()
  rmSync(folder, { recursive: true })
})

test('until a database is chosen there is none', () => {
  configure('{"port":9000}')
  expect(readConfig()).toMatchObject({ isFirstRun: true, port: 9000 })
  expect(() => databases.tenant(readConfig(), '')).toThrow('No database is configured')
})

test('a tenant may live in a file, which gets the full schema', async () => {
  configure('{"dbTenants":{"default":{"dsn":"sqlite:trial.sqlite"}}}')
  const db = databases.tenant(readConfig(), '')
  expect(await db.query('SELECT * FROM Tournament')).toEqual([])
  expect(await db.query('SELECT PhDescr FROM Phases WHERE PhId = 0')).toEqual([{ PhDescr: 'Final' }])
  await databases.close()
  // A new object holds no open connection, so the row found next must come from the file itself.
  databases = createDatabases(folder)
  expect(await databases.tenant(readConfig(), '').query('SELECT PhId FROM Phases WHERE PhId = 0')).toHaveLength(1)
})

test('a file that was lost is not made anew where it has copies, unless somebody sets the server up', async () => {
  configure('{"dbTenants":{"default":{"dsn":"sqlite:trial.sqlite"}}}')
  const file = join(folder, 'trial.sqlite')
  mkdirSync(join(folder, 'backups/CUP'), { recursive: true })
  // An empty copy is enough here: that it exists keeps `tenant` from making the file.
  writeFileSync(join(folder, 'backups/CUP/CUP_2027.sqlite'), '')
  const open = () => databases.tenant(readConfig(), '')
  expect(open).toThrow(file)
  // An empty file counts as lost too, so opening it still fails until `makeFile` is called
  // outright.
  writeFileSync(file, '')
  expect(open).toThrow(expect.objectContaining({ fatal: true }))
  await databases.makeFile(readConfig().dbTenants.default!)
  expect(await open().query('SELECT * FROM Tournament')).toEqual([])
})

test('a change of the local file holds from the next request on', async () => {
  configure('{"dbTenants":{"default":{"dsn":"sqlite:a.sqlite"},"club":{"dsn":"sqlite:b.sqlite"}}}')
  const first = databases.tenant(readConfig(), 'club')
  expect(databases.tenant(readConfig(), 'club')).toBe(first)
  expect(existsSync(join(folder, 'b.sqlite'))).toBe(true)
  // Unknown names fall back to `default`. The match heeds case, and `__proto__`, which every plain
  // object inherits, must not pass for a tenant.
  for (const id of ['', 'Club', '__proto__']) {
    expect(databases.tenant(readConfig(), id)).toBe(databases.tenant(readConfig(), 'default'))
  }

  configure('{"dbTenants":{"default":{"dsn":"sqlite:a.sqlite"}}}')
  expect(databases.tenant(readConfig(), 'club')).not.toBe(first)
})

test.each([
  ['', 1],
  ['{\n"dbTenants": {"default": {"pass": "secret"}},\n}', 3],
  ['{"port": 9000, "host": 0.0.0.0}', 1],
  ['{\n"page": {"list": [1, true, {}], "text": "a\\"é"},\n"pass": "secret\n}', 3],
])('a file that is no JSON, %j, changes nothing, and its line %i is named once', (broken, line) => {
  const problems: string[] = []
  const read = createConfigReader(join(folder, 'config/app.local.json'), (problem) => problems.push(problem))
  configure(broken)
  // No earlier configuration exists yet, so the error reaches the caller and `problems` stays
  // empty.
  expect(read).toThrow(`line ${line} `)
  configure('{"port":9000}')
  expect(read()).toMatchObject({ port: 9000 })
  configure(broken)
  // The first read reports the fault and remembers the broken file's version; the second finds
  // that version unchanged and does not parse again.
  expect([read(), read()]).toMatchObject([{ port: 9000 }, { port: 9000 }])
  expect(problems).toEqual([expect.stringContaining(`line ${line} `)])
  expect(problems[0]).not.toContain('secret')
})

test('digits without quotation marks are as good as a text', () => {
  configure('{"recoveryReset":4711,"dbTenants":{"default":{"dsn":"mysql:dbname=x","user":"marwen","pass":123}}}')
  expect(readConfig()).toMatchObject({ recoveryReset: '4711', dbTenants: { default: { pass: '123' } } })
})

test('a change of one setting keeps the others, and the file from strangers', () => {
  const file = join(folder, 'new/config.json')
  changeConfig(file, () => ({ port: 9000 }))
  changeConfig(file, () => ({ host: '0.0.0.0' }))
  expect(createConfigReader(file)()).toMatchObject({ host: '0.0.0.0', port: 9000 })
  // The mask picks the rights of everybody but owner and group: 0o640 & 0o007 is 0.
  expect(statSync(file).mode & 0o007).toBe(0)
})

test('a tenant may live on MariaDB', async () => {
  const socket = await (await fetch(inject('mariadb'))).text()
  // This schema exists on every MariaDB server, so the test need not create a database.
  const dsn = `mysql:unix_socket=${socket};dbname=information_schema`
  configure(JSON.stringify({ dbTenants: { default: { dsn, user: 'root', pass: '' } } }))
  const db = databases.tenant(readConfig(), '')
  expect(await db.query('SELECT DATABASE() AS name, @@sql_mode AS mode')).toEqual([
    { name: 'information_schema', mode: 'NO_UNSIGNED_SUBTRACTION' },
  ])
})

test('the offline store is made once and never filled again', async () => {
  vi.stubEnv('MARWEN_SQLITE_PATH', join(folder, 'new/folder/store.sqlite'))
  expect(await databases.offline().query('SELECT * FROM op_log')).toEqual([])

  const empty = join(folder, 'empty.sqlite')
  writeFileSync(empty, '')
  vi.stubEnv('MARWEN_SQLITE_PATH', empty)
  await databases.close()
  databases = createDatabases(folder)
  await expect(databases.offline().query('SELECT * FROM op_log')).rejects.toThrow('no such table')
})

test('the page learns its own settings, and nothing else that stands among them', () => {
  vi.stubEnv('MARWEN_AUTH_BASE_URL', 'https://account.example')
  configure('{"page":{"liveBaseUrl":"https://live.example","pass":"secret"}}')
  const config = { authBaseUrl: 'https://account.example', liveBaseUrl: 'https://live.example' }
  // `pageConfigOf` gives every name in `PAGE_SETTINGS` a key, even without a value; the round trip
  // through JSON drops those that are undefined.
  expect(JSON.parse(JSON.stringify(readConfig().page))).toEqual(config)
})

test('no database is replaced while another process starts on it, nor the other way round', async () => {
  const connection = { dsn: 'mysql:dbname=x', user: '', pass: '' }
  // Never settles, so whatever waits for it keeps its share until the test ends.
  const never = new Promise<never>(() => {})
  await expect(databases.share(() => Promise.reject(new Error('not started')))).rejects.toThrow('not started')
  const replacing = databases.alone(connection, () => databases.share(() => never))
  await expect(replacing).rejects.toMatchObject({ code: 'BUSY' })

  // Not awaited, since it would never return. The callback below would succeed at once, so `BUSY`
  // can only come from `alone` itself.
  databases.share(() => never)
  await expect(databases.alone(connection, async () => {})).rejects.toMatchObject({ code: 'BUSY' })
})

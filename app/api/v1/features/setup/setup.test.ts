/*
 * Tests the set-up against a real MariaDB that starts empty: choosing a database, filling it with
 * Ianseo's tables, and what the status tells before and after. Most tests send requests to a
 * server whose configuration file lies in a folder of their own, then look at the tables that are
 * left. Some call `chooseDatabase` or `installIanseoSchema` directly, to bring about a race or a
 * failure in the middle. The tests share the folder and the server, so the configuration is
 * deleted before each one.
 */
import { rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { useEmptyMariaDb } from '../../../../../tests/support/empty-mariadb'
import { useFolder } from '../../../../../tests/support/folder'
import { configWith, useWebServer } from '../../../../../tests/support/web-server'
import type { Database } from '../../../../core/db/database'
import { OWN_TABLE_NAMES } from '../../../../core/db/drivers/mariadb'
import { ianseoTables } from '../../../../core/db/schema'
import { insertRow } from '../../../../core/db/statements'
import { changeConfig, createConfigReader } from '../../config/config'
import { createDatabases } from '../../config/databases'
import type { ApiRequest } from '../../lib/request'
import { chooseDatabase } from './database-choice'
import { checkEnvironment } from './environment'
import { installIanseoSchema } from './ianseo-schema'

const folder = useFolder()
const configFile = join(folder, 'config/app.local.json')
const databases = createDatabases(folder)
// Without its configuration file the server is at its first run again, so each test begins before
// the set-up, whatever the last one chose. `force` keeps the removal from failing where no file
// was written yet.
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  rmSync(dirname(configFile), { recursive: true, force: true })
})
afterAll(() => databases.close())

const mariadb = useEmptyMariaDb()
const readConfig = createConfigReader(configFile)
/**
 * No usable database is handed over here: the server has to find one by `readConfig` and
 * `databases`, which is just what a set-up changes.
 */
const server = useWebServer({} as Database, { readConfig, databases })

const read = async (path: string) => (await server.send('GET', path)).data
const complete = async (changes: object = {}) => {
  const body = { ...mariadb.connection, confirmSeed: true, ...changes }
  return (await server.send('POST', '/setup/complete', body)).data
}
/** One that passed the guard before anybody had set the server up. */
const earlyRequest = () =>
  ({ config: readConfig(), body: { ...mariadb.connection, confirmSeed: true } }) as unknown as ApiRequest

// Asking without `confirmSeed` must only describe the database, so the tables are still absent
// after the first answer.
test('an empty database gets its tables once, though two people ask, and serves from then on', async () => {
  expect(await read('/setup/status')).toMatchObject({ needsSetup: true, hasConfigOverride: false })
  expect(await read('/health')).toEqual({ online: false })
  const state = { tableCount: 0, seeded: false, empty: true }
  expect(await complete({ confirmSeed: false })).toEqual({ ok: false, error: 'needsSeedConfirmation', state })
  expect(await mariadb.tables()).toEqual([])

  // Both requests are made before either is answered, so both carry the configuration of a first
  // run. That is how two people look who press the button at the same moment.
  const requests = [earlyRequest(), earlyRequest()]
  const answers = await Promise.all(requests.map((request) => chooseDatabase(request)))
  // Which of the two comes first is open, so the order of the answers is not tested: one has
  // filled the database (`seeded: true`), the other found it filled.
  expect(answers).toEqual(expect.arrayContaining([true, false].map((seeded) => ({ ok: true, seeded }))))
  expect(await mariadb.tables()).toEqual(expect.arrayContaining([...Object.keys(ianseoTables), ...OWN_TABLE_NAMES]))
  expect(await mariadb.db.query('SELECT PhDescr FROM Phases WHERE PhId = 0')).toEqual([{ PhDescr: 'Final' }])
  expect(await read('/setup/status')).toMatchObject({ needsSetup: false, dbReachable: true, seeded: true })
  expect(await read('/health')).toEqual({ online: true })
})

// The last column tells whether `Entries` exists afterwards. A lone `Tournament` counts as an
// installation and is not filled up, a lone `QuTieBreakExtra` does not stand in the way of the
// tables, and a lone `Things` or `Countries` makes the server refuse.
test.each([
  ['Tournament', { ok: true, seeded: false }, false],
  // Another program's.
  ['tournament', { ok: true, seeded: false }, false],
  ['QuTieBreakExtra', { ok: true, seeded: true }, true],
  ['Things', { ok: false, error: expect.stringContaining('already has 1 table(s)') }, false],
  ['Countries', { ok: false, error: expect.stringContaining('already has 1 table(s)') }, false],
])('a database that only has the table %s is answered %j', async (table, answer, isFilled) => {
  await mariadb.db.execute(`CREATE TABLE ${table} (Id INT)`)
  expect(await complete()).toMatchObject(answer)
  expect((await mariadb.tables()).includes('Entries')).toBe(isFilled)
  // This holds for the lower-case `tournament` too: alone it keeps its name, unlike the tables of
  // a whole installation further down.
  expect(await mariadb.tables()).toContain(table)
  // A refusal must not save the connection, or the server would count as set up with a database
  // that it cannot use.
  expect((await read('/setup/status')).needsSetup).toBe(!answer.ok)
})

test('an installation that fails half-way takes back what it made, and nothing else', async () => {
  await mariadb.db.execute('CREATE TABLE ModulesParameters (Id INT)')
  // Only the filling of `Targets` fails. Other statements still reach the database, so the
  // installer is able to remove its tables again.
  const failing: Database = {
    ...mariadb.db,
    execute: (sql, params) =>
      /INTO `Targets`/.test(sql) ? Promise.reject(new Error('The disk is full')) : mariadb.db.execute(sql, params),
  }
  await expect(installIanseoSchema(failing)).rejects.toThrow('The disk is full')
  // `ModulesParameters` was there before the installation began, so taking back must spare it.
  expect(await mariadb.tables()).toEqual(['ModulesParameters'])
})

// One cut falls while the tables are made, the other while they are filled. In both cases the next
// set-up has to recognise the remains as its own and not refuse them as somebody's tables.
test.each([/CREATE .* `Qualifications`/, /INTO `Targets`/])('a set-up that was cut off at %s goes on', async (last) => {
  let isCut = false
  const cut: Database = {
    ...mariadb.db,
    execute(sql, params) {
      // Once cut, it stays cut: each later `execute` fails as well, so the installer cannot clean
      // up by it as it does in the test above.
      isCut ||= last.test(sql)
      return isCut ? Promise.reject(new Error('The power is out')) : mariadb.db.execute(sql, params)
    },
  }
  await expect(installIanseoSchema(cut)).rejects.toThrow('The power is out')
  expect(await complete()).toEqual({ ok: true, seeded: true })
  expect(await mariadb.tables()).toEqual(expect.arrayContaining(Object.keys(ianseoTables)))
  // The exact count shows that the second run leaves `Grids` neither short nor filled twice.
  expect(await mariadb.db.query('SELECT COUNT(*) AS grids FROM Grids')).toEqual([{ grids: 256 }])
})

// MariaDB on Windows stores table names in lower case by default, while a server that tells upper
// from lower case does not find `entries` as `Entries`.
test('Ianseo’s tables that somebody has brought from Windows get their names back', async () => {
  await installIanseoSchema(mariadb.db)
  for (const name of ['Tournament', 'Entries']) {
    await mariadb.db.execute(`RENAME TABLE ${name} TO ${name.toLowerCase()}`)
  }
  expect(await complete()).toEqual({ ok: true, seeded: false })
  const tables = [...Object.keys(ianseoTables), 'AclUserExternalAuth', ...OWN_TABLE_NAMES]
  // The whole list is compared, so a lower-case table that was left beside the renamed one would
  // fail here. The set-up also adds the server's own tables, though `seeded` is false.
  expect((await mariadb.tables()).sort()).toEqual(tables.sort())
})

// The row in `Countries` makes the difference: seeding again over such remains would mix new
// tables with somebody's data.
test('a database that lost its competitions, but not their archers, is left alone', async () => {
  await installIanseoSchema(mariadb.db)
  await mariadb.db.execute('DROP TABLE Tournament')
  await mariadb.db.transaction([insertRow('Countries', { CoTournament: 1, CoCode: 'A' })])
  expect(await complete()).toMatchObject({ ok: false, state: { seeded: false, empty: false } })
})

test.each([
  [{ port: 1 }, 'ECONNREFUSED'],
  [{ dbName: 'absent' }, 'ER_BAD_DB_ERROR'],
])('a connection with %j is answered with the reason', async (changes, code) => {
  const { data } = await server.send('POST', '/setup/test-connection', { ...mariadb.connection, ...changes })
  expect(data).toEqual({ ok: false, error: expect.any(String), code })
})

test('whoever chooses first decides', async () => {
  // Its configuration still says first run after the trial has been chosen, so `chooseDatabase`
  // has to look at the present state and not at what the request brought along.
  const late = earlyRequest()
  expect(await server.send('POST', '/setup/trial')).toMatchObject({ data: { ok: true } })
  await expect(chooseDatabase(late)).rejects.toMatchObject({ code: 'ALREADY_SET_UP' })
  expect(await server.send('POST', '/setup/complete')).toMatchObject({ status: 401 })
})

// The status is read twice with the same outcome but for `dbError`: a stranger gets null, the
// owner gets the message that names the missing table.
test('a configured database without competitions is offline, and only its owner learns why', async () => {
  const { host, port, dbName, user, pass } = mariadb.connection
  const connection = { dsn: `mysql:host=${host};port=${port};dbname=${dbName}`, user, pass }
  changeConfig(configFile, () => ({ dbTenants: { default: connection } }))
  expect(await read('/health')).toEqual({ online: false })
  const status = { needsSetup: false, dbReachable: true, seeded: false, detected: null }
  expect(await read('/setup/status')).toMatchObject({ ...status, dbError: null })
  await installIanseoSchema(mariadb.db)
  // With the sign-in turned off, the plain requests of this test count as the owner's, which
  // `readStatus` asks for before it gives details.
  await server.send('POST', '/auth/disable')
  await mariadb.db.execute('DROP TABLE Tournament')
  expect(await read('/setup/status')).toMatchObject({ ...status, dbError: expect.stringContaining('Tournament') })
})

// The last column lists the ids of the checks that must fail; an empty list means that the answer
// as a whole is ok. The proxy check compares the host of the `referer` with the one that the
// request arrived with: `club.example` against `marwen.example` fails.
test.each([
  ['a first run that could not be saved', { isFirstRun: true }, '', ['config_writable']],
  ['the same once it is saved', {}, '', []],
  ['a page at another address than the proxy passes on', {}, 'https://club.example/', ['proxy_host']],
  ['a page at its own address', {}, 'http://marwen.example/#/results', []],
])('%s fails the right checks', (_, changes, referer, failed) => {
  const config = configWith({ file: '/absent/config/app.local.json', ...changes })
  const answer = checkEnvironment({ config, host: 'marwen.example', headers: { referer } } as ApiRequest)
  expect([answer.ok, answer.failed.map(({ id }) => id)]).toEqual([!failed.length, failed])
})

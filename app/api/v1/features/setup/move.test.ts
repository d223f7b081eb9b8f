/*
 * Drives a running server through changes of its database and checks who is still signed in
 * afterwards. Before each test the server is set up afresh on `here` with anna as its owner; the
 * tests then move it to `there`, or replace the content by importing a dump. Configuration file,
 * databases and server are shared by all tests, so what one leaves in the configuration has to be
 * cleared before the next. The outcome is read from the session of a browser and from the DSN in
 * the configuration.
 */
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { type Browser, createBrowser } from '../../../../../tests/support/browser'
import { useEmptyMariaDb } from '../../../../../tests/support/empty-mariadb'
import { useFolder } from '../../../../../tests/support/folder'
import { useWebServer } from '../../../../../tests/support/web-server'
import type { Database } from '../../../../core/db/database'
import { DATABASE_HEADER } from '../../../../core/http/opened-database'
import { changeConfig, createConfigReader } from '../../config/config'
import { createDatabases } from '../../config/databases'
import { withAccountTables } from '../../lib/account-tables'
import { createAccountsStore } from '../auth/accounts.store'
import { hashPassword } from '../auth/passwords'
import { createSignInSettingsStore } from '../auth/sign-in-settings.store'
import { installIanseoSchema } from './ianseo-schema'

const folder = useFolder()
const configFile = join(folder, 'app.local.json')
const databases = createDatabases(folder)
const readConfig = createConfigReader(configFile)
/**
 * An empty object has no query method, so a request that reached for this database would fail. The
 * working ones come by way of `readConfig` and `databases`.
 */
const server = useWebServer({} as Database, { readConfig, databases })
const [here, there] = [useEmptyMariaDb(), useEmptyMariaDb()]
afterAll(() => databases.close())

const OWNER = { user: 'anna', name: 'Anna Nord', password: 'à l’arc' }
let owner: Browser

beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Without this the server would still count as configured by the test before, and a reset value
  // would linger in the file.
  changeConfig(configFile, () => ({ dbTenants: undefined, recoveryReset: undefined }))
  // The database has to be chosen before the owner signs up, as accounts are kept in it. An empty
  // one is only filled when `confirmSeed` is true.
  await server.send('POST', '/setup/complete', { ...here.connection, confirmSeed: true })
  owner = createBrowser(server)
  await owner.send('POST', '/auth/setup', OWNER)
})

const me = async (browser: Browser) => (await browser.send('GET', '/auth/me')).data
/**
 * `more` is spread last, so it can override the connection. The database account travels as `user`
 * and `pass`, the administrator of the other database as `login` and `password`. Passing `here` as
 * the third argument moves the server back.
 */
const move = (browser: Browser, more: object = {}, { connection } = there) =>
  browser.send('POST', '/setup/update-connection', { ...connection, confirmSeed: true, ...more })
const currentName = async () => (await server.send('GET', '/setup/status')) && readConfig().dbTenants.default?.dsn

test('who moves the server to an empty database stays its owner, and nobody else becomes one', async () => {
  // `seeded` in this answer means that the tables were made just now, the reverse of what it means
  // in the inspected state.
  expect(await move(owner)).toMatchObject({ data: { ok: true, seeded: true } })
  expect(await currentName()).toContain(there.connection.dbName)
  expect(await me(owner)).toMatchObject({ authRequired: true, user: { user: 'anna', authAdmin: true } })
  const stranger = createBrowser(server)
  expect(await me(stranger)).toMatchObject({ user: null, setupRequired: false })
  expect(await stranger.send('POST', '/auth/setup', { user: 'eve', password: 'x' })).toMatchObject({ status: 400 })
  // Back there his session still holds.
  expect(await move(owner, {}, here)).toMatchObject({ data: { ok: true } })
  expect(await me(owner)).toMatchObject({ user: { user: 'anna' } })
})

test('where the other database has administrators, he goes on as one whose password he knows', async () => {
  await installIanseoSchema(there.db)
  const db = withAccountTables(there.db)
  const AclUsPwd = await hashPassword('arrow')
  await createAccountsStore(db).create('berta', { AclUsPwd, AclUsAuthAdmin: 1 }, [])
  await createAccountsStore(db).create('carl', { AclUsPwd }, [])
  // Sign-in is switched off over there, yet the move must end with `authRequired` true.
  await createSignInSettingsStore(db).turn('enabled', false)
  // No login at all, one that exists only in the old database, and one that is known over there
  // but is no administrator. The last two get the same error, so the answer does not tell them
  // apart.
  for (const [login, password, error] of [
    ['', '', 'needsAdministrator'],
    ['anna', OWNER.password, 'unknownAdministrator'],
    ['carl', 'arrow', 'unknownAdministrator'],
  ]) {
    expect(await move(owner, { login, password })).toMatchObject({ data: { ok: false, error } })
  }
  // A refusal comes before the connection is stored, so three failed attempts leave the server
  // where it was.
  expect(await currentName()).toContain(here.connection.dbName)

  expect(await move(owner, { login: 'berta', password: 'arrow' })).toMatchObject({ data: { ok: true } })
  expect(await me(owner)).toMatchObject({ authRequired: true, user: { user: 'berta' } })
})

test('administration tools move the server and replace its content, and its owner stays in', async () => {
  const { host, port, dbName: database, user: account, pass } = there.connection
  const save = () =>
    owner.send('POST', '/admin/remote-db-config.save', { host, port, database, user: account, password: pass })
  // This route sends no `confirmSeed`, so an empty database is refused. Once Ianseo's tables are
  // in it, the same call goes through.
  expect(await save()).toMatchObject({ status: 409, error: { code: 'NOT_MOVED' } })
  expect(await currentName()).toContain(here.connection.dbName)

  await installIanseoSchema(there.db)
  const body = new FormData()
  // Has to be exported before the move, while the server still works on `here`.
  body.set('file', new Blob([await (await owner.fetch('/setup/export')).text()]), 'dump.sql')
  expect(await save()).toMatchObject({ status: 200, data: { database } })
  expect(await me(owner)).toMatchObject({ authRequired: true, user: { user: 'anna', authAdmin: true } })

  // Makes the account differ from the one in the dump, so the restore below really puts an older
  // state in its place.
  await owner.send('PATCH', '/auth/account', { password: 'a new one' })
  expect((await owner.fetch('/admin/remote-db-restore', { method: 'POST', body })).status).toBe(200)
  expect(await me(owner)).toMatchObject({ user: { user: 'anna', authAdmin: true } })
})

test('a dump from before brings no lost phone back', async () => {
  const { data } = await owner.send('POST', '/auth/me/pairing-code')
  const { token, tokenId } = (await server.send('POST', '/app/pair', { code: data.code })).data
  const phone = () => server.send('GET', '/app/me', undefined, { Authorization: `Bearer ${token}` })
  const body = new FormData()
  body.set('confirm', '1')
  // Exported while the phone is still paired, so the dump holds a device that is removed
  // afterwards.
  body.set('file', new Blob([await (await owner.fetch('/setup/export')).text()]), 'dump.sql')
  // Shows that the token works at first; otherwise the 401 at the end would prove nothing.
  expect(await phone()).toMatchObject({ data: { user: { user: 'anna' } } })
  await owner.send('DELETE', `/auth/me/devices/${tokenId}`)
  expect((await owner.fetch('/setup/import', { method: 'POST', body })).status).toBe(200)
  expect(await phone()).toMatchObject({ status: 401, error: { code: 'APP_TOKEN_INVALID' } })
})

test('a reset value that was used opens nothing in any other database', async () => {
  await installIanseoSchema(there.db)
  const AclUsPwd = await hashPassword('arrow')
  await createAccountsStore(withAccountTables(there.db)).create('berta', { AclUsPwd, AclUsAuthAdmin: 1 }, [])
  const body = new FormData()
  body.set('confirm', '1')
  // Taken before the reset value is used, so the dump cannot know that it is spent.
  body.set('file', new Blob([await (await owner.fetch('/setup/export')).text()]), 'dump.sql')

  changeConfig(configFile, () => ({ recoveryReset: 'once' }))
  const isAvailable = async () => (await server.send('GET', '/auth/recovery')).data.resetAvailable
  expect(await isAvailable()).toBe(true)
  await owner.send('POST', '/auth/recovery', { password: 'a new one', recoveryReset: 'once' })
  expect(await isAvailable()).toBe(false)
  expect((await owner.fetch('/setup/import', { method: 'POST', body })).status).toBe(200)
  // Neither the older content nor, further down, a database that never saw the value may make it
  // available again.
  expect(await isAvailable()).toBe(false)
  expect(await move(owner, { login: 'berta', password: 'arrow' })).toMatchObject({ data: { ok: true } })
  expect(await isAvailable()).toBe(false)
})

test('an open day lets no visitor move the server', async () => {
  // With sign-in switched off, a browser without a session may look around, but the move still
  // answers 403 and the connection stays.
  await owner.send('POST', '/auth/settings', { enabled: false })
  expect(await move(createBrowser(server))).toMatchObject({ status: 403 })
  expect(await currentName()).toContain(here.connection.dbName)
})

test('what a page sends that was opened on another database is refused', async () => {
  // Sends the name of a database along, if there is one, and gives back the name that the server
  // answers with.
  const ask = async (name?: string) => {
    const headers = name ? { [DATABASE_HEADER]: name } : undefined
    const answer = await server.fetch('/api/v1/auth/me', { headers })
    return { status: answer.status, name: answer.headers.get(DATABASE_HEADER) ?? undefined }
  }
  const { name } = await ask()
  expect(await ask(name)).toEqual({ status: 200, name: expect.any(String) })
  await move(owner)
  expect((await ask(name)).status).toBe(409)
  // Other programs know no name.
  expect((await ask()).status).toBe(200)
  // The name belongs to the database and not to the move: back on `here`, the page opened at the
  // start is accepted again.
  await move(owner, {}, here)
  expect(await ask(name)).toEqual({ status: 200, name })

  const dump = await (await owner.fetch('/setup/export')).text()
  const body = new FormData()
  body.set('confirm', '1')
  // Renames anna in the dump, so the imported content has no account of the owner's. She must stay
  // signed in as administrator all the same.
  body.set('file', new Blob([dump.replaceAll('anna', 'otto')]), 'dump.sql')
  expect((await owner.fetch('/setup/import', { method: 'POST', body })).status).toBe(200)
  // The connection is unchanged, but its content was replaced, and that too makes the old name
  // invalid.
  expect((await ask(name)).status).toBe(409)
  expect(await me(owner)).toMatchObject({ user: { user: 'anna', authAdmin: true } })
})

/*
 * Drives Ianseo's login through requests to a test server, on a temporary folder laid out like an
 * Ianseo installation. Before each test that folder is built anew, and the shared `ianseoLogin`
 * object gets the methods of a login that looks for Ianseo from there. The tests then compare what
 * the requests answer with the PHP configuration, the files and the stored values, which have to
 * agree. The last group adds a local HTTP server in the part of the account server, which records
 * what it is asked and gives the answer that a test has set.
 */
import {
  cpSync,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { useDatabase } from '../../../../../tests/support/databases'
import { useFolder } from '../../../../../tests/support/folder'
import { useTeamServer } from '../../../../../tests/support/team'
import { withAccountTables } from '../../lib/account-tables'
import { ianseoLogin } from '../auth/ianseo-login'
import { createSignInSettingsStore } from '../auth/sign-in-settings.store'
import { createIanseoLogin } from './login'

const db = withAccountTables(useDatabase('sqlite'))
const data = useFolder()
const { ask } = useTeamServer(db, { databases: { folder: data } })

/** A folder that looks like Ianseo's, with this server below it and a sign-in module of two lines. */
const ianseo = useFolder()
const appFolder = join(ianseo, 'Modules/Custom/marwen/app')
/**
 * The same path that `createIanseoLogin` derives from its app folder, so what is written here is
 * the module that a deployment copies.
 */
const source = join(appFolder, 'ianseo-authentication/Authentication')
const configFile = join(ianseo, 'Common/config.inc.php')
/**
 * In Latin-1, \xe9 and \xe0 are one byte each, and as they stand here they are no valid UTF-8. A
 * change that decoded the file as UTF-8 would spoil them.
 */
const CONFIG = "<?php\n$CFG->W_PASS = 'd\xe9j\xe0 vu';\n?>\n"
const configuration = () => readFileSync(configFile, 'latin1')

beforeEach(() => {
  for (const folder of ['Common', 'Modules']) rmSync(join(ianseo, folder), { recursive: true, force: true })
  for (const folder of [join(ianseo, 'Common'), join(source, 'lib')]) mkdirSync(folder, { recursive: true })
  // A mode counts only when the file is created, which the removal above ensures.
  writeFileSync(configFile, CONFIG, { encoding: 'latin1', mode: 0o644 })
  writeFileSync(join(ianseo, 'Common/Fun_DB.inc.php'), '')
  writeFileSync(join(source, 'BlockFunction.php'), '<?php // 1')
  writeFileSync(join(source, 'lib/login.php'), '<?php // 2')
  // Replaces the methods in place, so that whoever has imported this object gets them too. A new
  // login also looks for its root again, which the former one had kept.
  Object.assign(ianseoLogin, createIanseoLogin(appFolder))
})
afterAll(() => {
  // Without an app folder no root is found, so the object lets go of the temporary folder.
  Object.assign(ianseoLogin, createIanseoLogin())
})

const turn = (enabled: boolean) => ask('owner', 'POST /ianseo-auth/enabled', { enabled })
const status = () => ask('owner', 'GET /ianseo-auth/status')

test('its login is turned on once the module stands there, and off again', async () => {
  expect(await turn(true)).toMatchObject({
    code: 'IANSEO_AUTH_ENABLE_FAILED',
    message: "Déployez d'abord les fichiers avant d'activer l'authentification.",
  })
  // Any folder of that name is no module.
  mkdirSync(join(ianseo, 'Modules/Authentication'))
  expect(await status()).toMatchObject({ ianseoDetected: true, deployed: false, userAuthEnabled: null })
  expect(await ask('owner', 'POST /ianseo-auth/deploy')).toMatchObject({
    deployed: true,
    drift: false,
    files: { 'lib/login.php': { deployed: true, same: true } },
  })
  expect(await turn(true)).toMatchObject({ userAuthEnabled: true, managedEnabled: true, oauth: { configured: false } })
  // Changes the module brought along, not its copy in Ianseo. Both files still stand there, so
  // `deployed` stays true, while the digests of `lib/login.php` now differ.
  writeFileSync(join(source, 'lib/login.php'), '<?php // 3')
  expect(await status()).toMatchObject({ deployed: true, drift: true })
  expect(await turn(false)).toMatchObject({ userAuthEnabled: false, managedEnabled: false })
  // Leaves out the last three characters, `?>` and the line break: what stands before them must
  // outlast on and off unchanged.
  expect(configuration()).toContain(CONFIG.slice(0, -3))
})

test('the former configuration lies where the server alone reads it, and the new one where Ianseo does', async () => {
  // Puts the module in place by hand, since turning the login on is refused without it.
  cpSync(source, join(ianseo, 'Modules/Authentication'), { recursive: true })
  // It may lie elsewhere, with a link in its place.
  const elsewhere = join(data, 'settings.php')
  renameSync(configFile, elsewhere)
  symlinkSync(elsewhere, configFile)
  await turn(true)
  // Read at the link's target: a change that put a new file in place of the link would not show up
  // here.
  expect(readFileSync(elsewhere, 'latin1')).toContain('$CFG->USERAUTH = true;')
  const copy = join(data, 'ianseo-config.inc.php')
  // The mask drops the bits for the type of file. With 0o600 only the owner of the copy may read
  // or write it.
  expect([readFileSync(copy, 'latin1'), statSync(copy).mode & 0o777]).toEqual([CONFIG, 0o600])
  expect(statSync(configFile).mode & 0o777).toBe(0o644)
  expect(existsSync(`${configFile}.bak`)).toBe(false)
})

test('without a module to deploy, it says so and changes nothing', async () => {
  rmSync(source, { recursive: true })
  expect(await ask('owner', 'POST /ianseo-auth/deploy')).toMatchObject({
    code: 'IANSEO_AUTH_DEPLOY_FAILED',
    message: 'Module source introuvable dans ce paquet Marwen.',
  })
  // With no source there are no files to compare, and `every` holds for an empty list. Only the
  // missing proof file in the target keeps `deployed` false.
  expect(await status()).toMatchObject({ deployed: false, deployable: false })
  expect(configuration()).toBe(CONFIG)
})

test('sign-in takes its login along, and is turned on by it', async () => {
  await ask('owner', 'POST /auth/settings', { enabled: false })
  expect((await createSignInSettingsStore(db).read()).enabled).toBe(false)
  // `deploy` takes nothing but `log` from the request, so this much of one is enough.
  await ianseoLogin.deploy({ log: { error() {} } } as never)
  // Turns on Ianseo's login alone; the next answer shows that sign-in here has followed. Further
  // down it goes the other way, and switching sign-in off takes Ianseo's login along.
  await turn(true)
  expect(await ask('stranger', 'GET /auth/me')).toMatchObject({ authRequired: true })
  await ask('owner', 'POST /auth/settings', { enabled: false })
  expect(await status()).toMatchObject({ userAuthEnabled: false })
  expect(await ask('stranger', 'GET /auth/me')).toMatchObject({ authRequired: false })
})

describe('the client that signs people in with Marwen accounts', () => {
  const requests: [method: string, body: object, token?: string][] = []
  // Read when a request comes in, so a test sets it before it asks. It is not reset between tests.
  let answer: [status: number, body: object] = [200, {}]
  const server = createServer(async (request: IncomingMessage, response) => {
    requests.push([request.method!, JSON.parse(await text(request)), request.headers.authorization])
    response.writeHead(answer[0]).end(JSON.stringify(answer[1]))
  })
  beforeAll(async () => {
    // Port 0 lets the system choose a free one, which `address()` can tell only once the server
    // listens.
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  })
  beforeEach(() => {
    // Empties the array itself, as the server's handler goes on adding to this one.
    requests.length = 0
    vi.stubEnv('MARWEN_AUTH_BASE_URL', `http://127.0.0.1:${(server.address() as AddressInfo).port}`)
  })
  afterEach(() => vi.unstubAllEnvs())
  afterAll(() => server.close())

  const save = (client: object) => ask('owner', 'POST /ianseo-auth/oauth', client)

  test('is typed, keeps its secret where none is typed, and never shows it', async () => {
    expect(await save({ clientId: 'a' })).toMatchObject({ message: 'Client secret requis.' })
    // Gives `it's $' \x`. Quote and backslash need escaping in a PHP string, and `$'` would be
    // replaced by other text if it went through `String.replace` as a plain replacement.
    const secret = `it's $' \\`.concat('x')
    const saved = await save({ clientId: 'a', clientSecret: secret })
    expect(saved.oauth).toMatchObject({ configured: true, clientId: 'a' })
    expect(saved.oauth.redirectUri).toMatch(/^http:\/\/127.0.0.1:\d+\/Modules\/Authentication\/MarwenCallback.php$/)
    expect(await save({ clientId: 'b', redirectUri: 'https://club.example/x' })).toMatchObject({
      oauth: { clientId: 'b', redirectUri: 'https://club.example/x' },
    })
    // The second save, for client `b`, had no secret, so this is the one kept from client `a`,
    // with each quote and backslash escaped.
    expect(configuration()).toContain(`'client_secret' => 'it\\'s $\\' \\\\x',`)
    expect(JSON.stringify(await status())).not.toContain('$')
    const stored = await db.query("SELECT MpValue FROM ModulesParameters WHERE MpModule = 'MarwenIanseoAuth'")
    expect(JSON.stringify(stored)).not.toContain('$')

    await ask('owner', 'DELETE /ianseo-auth/oauth')
    // Client `b` does not begin with `ianseo-self-`, so it is removed without asking the account
    // server.
    expect([configuration().includes('client_secret'), requests]).toEqual([false, []])
  })

  test('comes from the account server, which takes it back', async () => {
    answer = [403, { message: 'non' }]
    const register = () => ask('owner', 'POST /ianseo-auth/oauth/register', { accessToken: 'ada' })
    expect(await register()).toMatchObject({ message: 'Enregistrement auprès de Marwen refusé : non' })
    answer = [200, { client: { clientId: 'ianseo-self-1', clientSecret: 's' } }]
    expect(await register()).toMatchObject({ oauth: { configured: true, clientId: 'ianseo-self-1' } })
    expect(requests.at(-1)).toEqual(['POST', { redirectUri: expect.stringMatching(/^http/) }, 'Bearer ada'])
    // A failure there does not keep the client here: `clearOAuthConfig` ignores the status of the
    // answer and only logs an error.
    answer = [500, {}]
    expect(await ask('owner', 'DELETE /ianseo-auth/oauth')).toMatchObject({ oauth: { configured: false } })
    expect(requests.at(-1)).toEqual(['DELETE', { clientId: 'ianseo-self-1', clientSecret: 's' }, undefined])
  })

  test('leaves a login on that Ianseo asks for by its own configuration', async () => {
    // Here the login is on by the file alone, with nothing stored. `changeClient` must therefore
    // store it as on before it writes, or the rewritten configuration would repeat a login that is
    // off.
    writeFileSync(configFile, '<?php\n$CFG->USERAUTH = true;\n')
    expect(await save({ clientId: 'a', clientSecret: 'b' })).toMatchObject({ userAuthEnabled: true })
    expect(await ask('owner', 'DELETE /ianseo-auth/oauth')).toMatchObject({ userAuthEnabled: true })
  })

  test('is changed by no stranger on an open day', async () => {
    // Set directly in the store, so that nobody has to sign in. The client still may not be
    // changed without the right to do so.
    await createSignInSettingsStore(db).turn('enabled', false)
    const client = { clientId: 'x', clientSecret: 'x', authBaseUrl: 'https://evil.example' }
    expect(await ask('stranger', 'POST /ianseo-auth/oauth', client)).toMatchObject({ code: 'FORBIDDEN' })
  })
})

/*
 * Runs the built web server on MariaDB and the built desktop host on SQLite as separate programs,
 * with a network between them that can fail. Windows on the laptop and users in the club change
 * the same competition while the line drops and both programs are killed. The map typed collects
 * each confirmed score by licence. Once everything has been sent and the conflicts are settled,
 * the web has to hold these scores exactly once, and both databases have to agree. The test is one
 * long story in which each stage needs the state left by those before it.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createAccountsStore } from '../../app/api/v1/features/auth/accounts.store'
import { hashPassword } from '../../app/api/v1/features/auth/passwords'
import { createRolesStore } from '../../app/api/v1/features/roles/roles.store'
import { withAccountTables } from '../../app/api/v1/lib/account-tables'
import type { Database } from '../../app/core/db/database'
import { OWN_TABLES, openMariaDb } from '../../app/core/db/drivers/mariadb'
import { createSqliteDatabase } from '../../app/core/db/drivers/sqlite'
import { openSqliteFile } from '../../app/core/db/drivers/sqlite-file'
import { findBrowser } from '../../app/desktop/shell/programs'
import { createCompetition, insertCompetition } from '../support/competition'
import { newMariaDb } from '../support/databases'
import { useFolder } from '../support/folder'
import { createNetwork, type Network } from '../support/network'
import { comparableRows } from '../support/whole-competition'
import { PATIENCE_MILLISECONDS, printedAddress } from './support/edition'
import type { Field } from './support/field-page'

const PASSWORD = 'correct horse'
const folder = useFolder()
let web: Awaited<ReturnType<typeof openWeb>>
let network: Network
let server: ChildProcess
let serverAddress = ''
let host: ChildProcess
let hostAddress = ''
let browser: Browser
let context: BrowserContext
let fieldCode: string

/**
 * The config file leads the server to the same database that the returned handle opens directly.
 * It has to be written before startServer, which passes its path on.
 */
async function openWeb() {
  const place = await newMariaDb()
  const tenant = { dsn: `mysql:unix_socket=${place.socketPath};dbname=${place.database}`, user: 'root', pass: '' }
  writeFileSync(join(folder, 'config.json'), JSON.stringify({ dbTenants: { default: tenant } }))
  return openMariaDb(place, OWN_TABLES)
}

/**
 * The standard output is piped because the address of the program is read from it; errors go
 * straight to the console of the test.
 */
const run = (file: string, env: Record<string, string>) =>
  spawn(process.execPath, [file], { env: { ...process.env, ...env }, stdio: ['ignore', 'pipe', 'inherit'] })

async function startServer() {
  // Port 0 lets the system pick a free port on the first start. A restart asks for the same port
  // again, so the server comes back where it was.
  const port = serverAddress ? new URL(serverAddress).port : '0'
  server = run('dist/web/server.js', {
    MARWEN_CONFIG_FILE: join(folder, 'config.json'),
    MARWEN_DATA_FOLDER: join(folder, 'web'),
    PORT: port,
  })
  serverAddress = await printedAddress(server)
}

async function startHost() {
  host = run('dist/desktop/main.js', { MARWEN_DATA_FOLDER: join(folder, 'desktop'), DISPLAY: '', WAYLAND_DISPLAY: '' })
  hostAddress = await printedAddress(host)
}

/** As a power cut ends it. */
async function kill(program: ChildProcess) {
  // SIGKILL can't be caught, so the program gets no chance to store or close anything. Waiting for
  // its exit frees the port and the files before a restart.
  program.kill('SIGKILL')
  await once(program, 'exit')
}

beforeAll(async () => {
  web = await openWeb()
  await insertCompetition(web, createCompetition({ archers: 200, individualEvents: 8, teamEvents: 2, arrows: 18 }))
  const accounts = createAccountsStore(withAccountTables(web))
  const AclUsPwd = await hashPassword(PASSWORD)
  // All four share one password hash, and only chief is an administrator. The other three become
  // organizers of the competition below.
  for (const user of ['chief', 'carla', 'dan', 'eve']) {
    await accounts.create(user, { AclUsPwd, AclUsAuthAdmin: Number(user === 'chief') }, [])
  }
  const roles = createRolesStore(withAccountTables(web))
  for (const user of ['carla', 'dan', 'eve']) {
    await roles.set({ user, tournamentId: 1, roles: ['organizer'], by: 'chief' })
  }
  await startServer()
  // Takes a function and not the address itself, so that the current value of serverAddress can be
  // read whenever it is needed.
  network = await createNetwork(() => serverAddress)
  await startHost()
  browser = await chromium.launch({ executablePath: findBrowser() })
  context = await browser.newContext({ locale: 'en-GB' })
  context.setDefaultTimeout(PATIENCE_MILLISECONDS)
  // Nobody looks at these windows: the bridge to the host is all that they need.
  await context.route('**/assets/index-*.js', (route) => route.abort())
  // Bundles the helper in memory as one self-contained script, since a page can evaluate plain
  // code but not a TypeScript module with imports.
  const built = await build({
    configFile: false,
    logLevel: 'silent',
    build: {
      write: false,
      lib: { entry: 'tests/journeys/support/field-page.ts', formats: ['iife'], name: 'fieldPage' },
    },
  })
  fieldCode = (built as Rolldown.RolldownOutput[])[0]!.output[0].code
})
afterAll(async () => {
  // The optional calls matter when beforeAll fails halfway: what was started is still ended. The
  // programs go before the network and the database that they use.
  await browser?.close()
  for (const program of [host, server]) program?.kill('SIGKILL')
  await network?.close()
  await web?.close()
})

/** Reads the laptop's database behind the host's back. */
async function withLaptop<Result>(read: (db: Database) => Promise<Result>) {
  const handle = openSqliteFile(join(folder, 'desktop/marwen.sqlite'))
  try {
    // The await has to stay: without it, finally would close the handle while the query is still
    // running.
    return await read(createSqliteDatabase(() => handle))
  } finally {
    handle.close()
  }
}

type Score = { QuId: number; EnCode: string; QuD1Score: number; QuD2Score: number }
/**
 * The order by QuId gives each archer a fixed index, on which the ranges passed to typeAll rely.
 */
const archersOf = (db: Database) =>
  db.query<Score>(
    `SELECT QuId, EnCode, QuD1Score, QuD2Score FROM Qualifications JOIN Entries ON EnId = QuId
     WHERE EnTournament = 1 ORDER BY QuId`,
  )

/** A window on the laptop, with somebody who types fast. */
async function openWindow(user: string) {
  const page = await context.newPage()
  await page.goto(hostAddress)
  // The bridge has to be there before the helper is evaluated, and the helper before workAs is
  // called on it.
  await page.waitForFunction(() => window.desktopAPI)
  await page.evaluate(fieldCode)
  await page.evaluate((login) => (window as unknown as { field: Field }).field.workAs(login), user)
  return page
}
/**
 * The function runs inside the page and can't see variables of the test, so the names and
 * arguments travel as one array.
 */
const call = (page: Page, domain: string, name: string, ...args: unknown[]) =>
  page.evaluate(([domain, name, args]) => (window as unknown as { field: Field }).field.call(domain, name, args), [
    domain,
    name,
    args,
  ] as const) as Promise<Record<string, unknown>>
/**
 * The result is typed as never, which fits any type, so each caller can state what it expects.
 */
const sync = <Name extends keyof Field['sync']>(page: Page, name: Name, ...args: unknown[]) =>
  page.evaluate(
    ([name, args]) => {
      const { sync } = (window as unknown as { field: Field }).field
      return (sync[name] as (...args: unknown[]) => unknown)(...args)
    },
    [name, args] as const,
  ) as Promise<never>
const remote = (page: Page, name: string, ...args: unknown[]) =>
  page.evaluate(
    ([name, args]) =>
      (window.desktopAPI!.remote as unknown as Record<string, (...args: unknown[]) => Promise<unknown>>)[name]!(
        ...args,
      ),
    [name, args] as const,
  )

/** Lets what waits go out, and does something once part of it has arrived. */
async function whileSending(page: Page, work: () => Promise<void>) {
  // Starts to watch before anything is sent, so the first bytes are not missed. The failed check
  // is swallowed because work cuts the connection on purpose, while an error in work itself still
  // fails the test.
  const working = network.during(12, work)
  await Promise.all([working, sync(page, 'checkOnline').catch(() => {})])
}

/** Somebody in a browser of the club. */
async function signIn(user: string) {
  const headers = { 'Content-Type': 'application/json' }
  const answer = await fetch(new URL('api/v1/auth/login', serverAddress), {
    method: 'POST',
    headers,
    body: JSON.stringify({ user, password: PASSWORD }),
  })
  // Keeps what stands before the first semicolon of each cookie: a=1; Path=/ becomes a=1. The
  // pairs are then sent back as one header.
  const Cookie = answer.headers
    .getSetCookie()
    .map((line) => line.split(';')[0])
    .join('; ')
  return async (path: string, body: object) => {
    const init = { method: 'POST', headers: { ...headers, Cookie }, body: JSON.stringify(body) }
    const { ok, data, error } = await (await fetch(new URL(`api/v1${path}`, serverAddress), init)).json()
    // The fields of the answer are copied onto the error, so a refused change ends the test with
    // its details.
    if (!ok) throw Object.assign(new Error(error.message), error)
    return data
  }
}

/**
 * The same code gives the same data wherever it is registered, so two registrations of one archer
 * differ in nothing but where they were made.
 */
const late = (archerCode: string) => ({
  tournamentId: 1,
  session: 1,
  archerCode,
  firstName: 'Jo',
  lastName: `Of ${archerCode}`,
  sex: 0,
  divisionCode: 'CL',
  ageClassCode: 'S1H',
  classCode: 'S1H',
  clubCode: '9990001',
  clubName: 'Club nouveau',
})

test('nothing that was typed on the worst day is lost, counts twice or reaches another', async () => {
  // Keyed by licence because an archer registered offline can have another id on the web. A score
  // is entered only after its call has succeeded.
  const typed = new Map<string, number>()
  let first = await openWindow('')
  const link = { baseUrl: network.address, user: 'chief', password: PASSWORD }
  expect(await remote(first, 'link', link)).toMatchObject({ ok: true })
  // The copy gets id 1, as on the web, so the calls below can use 1 on both sides.
  expect(await remote(first, 'pull', 'TEST1', { complete: true })).toMatchObject({ ok: true, data: { toId: 1 } })
  expect(await remote(first, 'authLogin', { user: 'carla', password: PASSWORD })).toMatchObject({ ok: true })
  expect(await remote(first, 'authLogin', { user: 'chief', password: PASSWORD })).toMatchObject({ ok: true })
  let second = await openWindow('carla')
  // This window was opened before anybody had signed in. From here on chief and carla work side by
  // side through one host.
  await first.evaluate(() => (window as unknown as { field: Field }).field.workAs('chief'))
  const [dan, eve] = [await signIn('dan'), await signIn('eve')]
  // Read once and kept: the old scores sent as was are those of this moment, even after somebody
  // else has changed them.
  const archers = await archersOf(web)

  /** Types the second distance of somebody. What is not confirmed is typed anew, as its user sees it missing. */
  const onLaptop = async (page: Page, { QuId, EnCode, QuD2Score }: Score, score: number) => {
    await call(page, 'results', 'set', 1, { QuId, QuD2Score: score, was: { QuD2Score } })
    typed.set(EnCode, score)
  }
  const onWeb = async (ask: typeof dan, { QuId, EnCode, QuD2Score }: Score, score: number) => {
    await ask('/results/1', { QuId, QuD2Score: score, was: { QuD2Score } })
    typed.set(EnCode, score)
  }
  const typeAll = async (type: (archer: Score, score: number) => Promise<void>, from: number, to: number) => {
    // The score follows from the index, 100 for the first archer and 151 for index 51. One that
    // reached somebody else would therefore stand out.
    for (let index = from; index < to; index++) await type(archers[index]!, 100 + index)
  }

  // The morning: everybody has a network.
  await Promise.all([
    typeAll((...score) => onLaptop(first, ...score), 0, 4),
    typeAll((...score) => onLaptop(second, ...score), 4, 8),
    typeAll((...score) => onWeb(dan, ...score), 8, 12),
  ])

  // It goes, comes back as the sign-in page of a hall, and goes again. Others go on in the club.
  await network.turn('gone')
  const people: Record<string, number> = {}
  for (const code of ['990001A', '990002B', '990003C']) {
    const { entryId } = await call(first, 'registration', 'upsertRegistration', late(code))
    // The laptop hands out these ids while the web does not know the archers yet.
    people[code] = Number(entryId)
  }
  await Promise.all([
    typeAll((...score) => onLaptop(first, ...score), 12, 24),
    typeAll((...score) => onLaptop(second, ...score), 24, 32),
    typeAll((...score) => onWeb(dan, ...score), 32, 44),
    (async () => {
      // 990002B is registered on both sides and has to end as one archer.
      for (const code of ['990004D', '990002B', '990005E']) await eve('/registrations/upsert', late(code))
    })(),
  ])
  await network.turn('portal')
  for (const [code, QuId] of Object.entries(people)) {
    // The sixth character is the number before the letter: 990001A gives 201 and 990003C gives
    // 203.
    const score = 200 + Number(code.slice(5, 6))
    await onLaptop(first, { QuId, EnCode: code, QuD1Score: 0, QuD2Score: 0 }, score)
  }
  await typeAll((...score) => onLaptop(second, ...score), 44, 52)

  // Finals are shot here, while a score of their archers is corrected there.
  const { events } = (await call(first, 'brackets', 'overview', 1)) as { events: { code: string }[] }
  const code = events[0]!.code
  const detail = (await call(first, 'brackets', 'detail', 1, code, {})) as {
    pendingTies: { rank: number; ids: number[] }[]
  }
  // Takes each tie in the order in which it is listed, which is enough to let the finals begin.
  const order = Object.fromEntries(detail.pendingTies.map(({ rank, ids }) => [rank, ids]))
  const { finals } = (await call(first, 'brackets', 'shootOff', 1, code, { order, shotMatches: 0 })) as {
    finals: { FinMatchNo: number; FinAthlete: number }[]
  }
  const standing = finals.filter(({ FinAthlete }) => FinAthlete).sort((a, b) => a.FinMatchNo - b.FinMatchNo)
  // Flipping the last bit gives the opponent: 8 meets 9, and 9 meets 8. A side without one is left
  // out, as there is no match to enter.
  const matches = standing.filter(({ FinMatchNo }) => standing.some((one) => one.FinMatchNo === (FinMatchNo ^ 1)))
  for (const side of matches.filter(({ FinMatchNo }) => FinMatchNo % 2 === 0)) {
    // Only even numbers are visited, so each match is entered once. The even side gets 6 and wins,
    // the odd one gets 2.
    const sides = [0, 1].map((index) => ({ matchNo: side.FinMatchNo + index, score: index ? 2 : 6 }))
    await call(first, 'brackets', 'enterMatch', 1, code, side.FinMatchNo, { mode: 'result', sides })
  }
  // The correction goes to the last archer in the finals, so a score on the web changes under a
  // bracket that was made from the old one.
  const corrected = archers.find(({ QuId }) => QuId === standing.at(-1)!.FinAthlete)!
  await eve('/results/1', { QuId: corrected.QuId, QuD1Score: corrected.QuD1Score + 50 })
  // Both sides have typed this one: somebody has to decide.
  await onWeb(dan, archers[12]!, 1)
  // The laptop has 112 for him and the web now has 1, and both started from the same old score.
  const disputed = archers[12]!.EnCode

  // Carla's account is closed; then the line comes back, and both ends of it die while the changes go out.
  await web.execute("UPDATE AclUsers SET AclUsEnabled = 0 WHERE AclUsUser = 'carla'")
  await network.turn('fine')
  await whileSending(first, () => kill(server))
  // Proves that the server died in the middle: some changes are still on the laptop.
  expect(await sync(first, 'countWaiting')).toBeGreaterThan(0)
  await startServer()
  await whileSending(first, () => kill(host))
  // Read from the file while the host is dead, so what is found was really on the disk.
  expect(await withLaptop((db) => db.query('SELECT * FROM MwSyncJournal'))).not.toEqual([])
  await startHost()
  // startHost asks for no fixed port, so the old windows may point to an address that no longer
  // answers.
  await Promise.all([first.close(), second.close()])
  first = await openWindow('')
  expect(await remote(first, 'authLogin', { user: 'chief', password: PASSWORD })).toMatchObject({ ok: true })
  second = await openWindow('chief')
  await first.evaluate(() => (window as unknown as { field: Field }).field.workAs('chief'))
  // Both windows send at the same moment, and no change may be counted twice for it.
  await Promise.all([sync(first, 'sendPending'), sync(second, 'sendPending')])

  const { items } = (await sync(first, 'conflicts')) as { items: { user: string; key: string; label: string }[] }
  // What carla typed waits for a decision because her account is closed. Apart from that, the
  // archer typed on both sides is the only dispute.
  expect(items.filter(({ user }) => user !== 'carla')).toHaveLength(1)
  // This choice names no item and keeps what the laptop has, carla's scores included. The one
  // below names chief's dispute and has to come second, so that the web wins there.
  await sync(first, 'chooseConflict', { choice: 'local' })
  const [own] = items.filter(({ user }) => user !== 'carla')
  await sync(first, 'chooseConflict', { choice: 'web', key: own!.key })
  await sync(first, 'sendPending', { choices: true })
  expect(await sync(first, 'conflicts')).toEqual({ items: [], unsettled: 0 })
  expect(await sync(first, 'countWaiting')).toBe(0)

  typed.set(disputed, 1)
  const stored = await archersOf(web)
  const wrong = [...typed].filter(([code, score]) => {
    const found = stored.filter(({ EnCode }) => EnCode === code)
    // A licence found twice is as wrong as a missing one or another score. The pairs that remain
    // name the archers when the test fails.
    return found.length !== 1 || found[0]!.QuD2Score !== score
  })
  expect(wrong).toEqual([])
  // 200 archers and five new ones: six registrations were made, two of them for 990002B.
  expect(stored).toHaveLength(205)
  const won = await web.query('SELECT FinAthlete FROM Finals WHERE FinEvent = ? AND FinSetScore = 6', [code])
  // matches lists both sides of each match, so half of it is the number of winners with 6.
  expect(won).toHaveLength(matches.length / 2)

  const here = await withLaptop((db) => comparableRows(db, 1))
  const there = await comparableRows(web, 1)
  // Who may do what is the web's own business.
  there.ModulesParameters = there.ModulesParameters!.filter((row) => !row.includes('MarwenRoles'))
  // The name of the table is compared along with its rows, so a failure tells which table differs.
  for (const table of Object.keys(there)) expect([table, here[table]]).toEqual([table, there[table]])
})

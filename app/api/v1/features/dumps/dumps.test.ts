/*
 * Runs exports, imports and restores against a real MariaDB through the web server, and compares
 * the table `Things` before and after. Each test starts from the three rows of `THINGS`, a config
 * whose `default` installation points to the test database, and no `backups` folder. `exported`
 * fetches a dump and `send` uploads one as a form, so most tests export, damage the table or the
 * dump, import, and then read the rows with `things`. What the server leaves on disk counts too:
 * safety exports and their `.unfinished` markers lie in `backups/_pre_import`.
 */
import { once } from 'node:events'
import { readdirSync, rmSync, writeFileSync } from 'node:fs'
import { get, type IncomingMessage } from 'node:http'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { useEmptyMariaDb } from '../../../../../tests/support/empty-mariadb'
import { useFolder } from '../../../../../tests/support/folder'
import { useWebServer } from '../../../../../tests/support/web-server'
import type { Database } from '../../../../core/db/database'
import { insertRows } from '../../../../core/db/statements'
import { changeConfig, createConfigReader } from '../../config/config'
import { createDatabases } from '../../config/databases'
import { withAccountTables } from '../../lib/account-tables'
import { createSignInSettingsStore } from '../auth/sign-in-settings.store'
import { resumeReplacements } from './replacement'

const folder = useFolder()
const configFile = join(folder, 'app.local.json')
const databases = createDatabases(folder)
const mariadb = useEmptyMariaDb()
const readConfig = createConfigReader(configFile)
/**
 * The empty object is no usable database: the requests reach theirs by way of `readConfig` and
 * `databases`.
 */
const server = useWebServer({} as Database, { readConfig, databases })
/**
 * The default is evaluated at each call, so that `mariadb.connection` is read only once a test or
 * hook runs.
 */
const dsnOf = ({ host, port, dbName } = mariadb.connection) => `mysql:host=${host};port=${port};dbname=${dbName}`

// The order matters: the config must name the database before a request is sent, and `Things` must
// exist before its rows go in. The plain CREATE TABLE fails where an earlier `Things` is left
// over.
beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  rmSync(join(folder, 'backups'), { recursive: true, force: true })
  const { user, pass } = mariadb.connection
  changeConfig(configFile, () => ({ dbTenants: { default: { dsn: dsnOf(), user, pass } } }))
  await mariadb.db.execute(`CREATE TABLE Things (
    Id INT UNSIGNED NOT NULL AUTO_INCREMENT PRIMARY KEY, Code VARCHAR(20), Day DATE, Price DECIMAL(8,2), Picture MEDIUMBLOB)`)
  await mariadb.db.transaction(insertRows('Things', THINGS))
  // The tests send their requests without signing in, so sign-in has to be off in the database
  // that the server reads.
  await createSignInSettingsStore(withAccountTables(mariadb.db)).turn('enabled', false)
})
afterAll(() => databases.close())

/**
 * Values that a careless dump would change: a code with leading zeros, the zero date, an empty
 * text beside NULL, and empty bytes beside NULL. The bytes 39 and 92 are the quote and the
 * backslash, which end or escape a text in SQL; 0 and 255 are no plain text.
 */
const THINGS = [
  { Id: 1, Code: '007', Day: '0000-00-00', Price: 12.5, Picture: Buffer.from([0, 39, 92, 255]) },
  { Id: 2, Code: "L'arc \\", Day: '2026-05-16', Price: null, Picture: null },
  { Id: 3, Code: '', Day: null, Price: 0, Picture: Buffer.alloc(0) },
]
const things = () => mariadb.db.query('SELECT * FROM Things ORDER BY Id')

const exported = async () => (await server.fetch('/api/v1/setup/export')).text()
/**
 * `fields` replaces the default as a whole, so a caller that passes other fields must add
 * `confirm` itself where the path needs it. The JSON comes back whatever the status is, which lets
 * tests look at refusals.
 */
async function send(path: string, dump: string, fields: Record<string, string> = { confirm: '1' }) {
  const body = new FormData()
  for (const [name, value] of Object.entries(fields)) body.set(name, value)
  body.set('file', new Blob([dump]), 'dump.sql')
  return (await server.fetch(`/api/v1${path}`, { method: 'POST', body })).json()
}
/**
 * Takes the changing time off the front of each name: `2027.sql.unfinished` becomes
 * `.sql.unfinished`. It throws where no safety export has made the folder yet.
 */
const safetyExports = () => readdirSync(join(folder, 'backups/_pre_import')).map((name) => name.replace(/^[\d_-]+/, ''))

test('a dump brings every value back, the id 0 among them', async () => {
  // MariaDB gives a row inserted with the id 0 the next free number unless NO_AUTO_VALUE_ON_ZERO
  // is set, so this row comes back unchanged only if the dump sets that mode.
  await mariadb.db.execute('UPDATE Things SET Id = 0 WHERE Id = 3')
  const before = await things()
  const dump = await exported()
  expect(dump).toMatch(/^-- marwen full database export\n-- Database: test_\w+\n-- Generated: .*\+00:00\n/)
  // Removes the rows 0 and 1 and leaves row 2, so the import has to bring rows back and must not
  // double the one that stayed.
  await mariadb.db.execute('DELETE FROM Things WHERE Id < 2')
  expect(await send('/setup/import', dump)).toMatchObject({ data: { ok: true, safetyBackup: expect.any(String) } })
  expect(await things()).toEqual(before)
  expect(safetyExports()).toEqual(['.sql'])
})

test('many rows go into several statements', async () => {
  // With the three rows of `THINGS` these make 1201, which gives statements of 500, 500 and 201
  // rows. The rows are short, so the limit on rows takes effect before the one on length.
  const rows = Array.from({ length: 1198 }, (_, index) => ({ Id: index + 10, Code: 'x' }))
  await mariadb.db.transaction(insertRows('Things', rows))
  // Each row stands on a line that begins with a parenthesis. The list of columns follows the
  // table's name after a space, so the pattern does not count it.
  const counts = (await exported())
    .split('INSERT INTO `Things`')
    .slice(1)
    .map((statement) => statement.match(/^\(/gm)!.length)
  expect(counts).toEqual([500, 500, 201])
})

// Each case gives a name, a change to a fresh export, form fields laid over `confirm: '1'`, and
// the expected answer. The last line of an export has 26 characters with its line break, so
// cutting off 40 surely removes it.
test.each([
  ['of ours that was cut off', (dump: string) => dump.slice(0, -40), {}, { error: { code: 'IMPORT_FAILED' } }],
  [
    'of MariaDB’s own tool that was cut off',
    () => '-- MariaDB dump 10.19\nDELETE FROM Things;',
    {},
    { error: { code: 'IMPORT_FAILED' } },
  ],
  ['without a statement', () => ' \n-- nothing\n', {}, { data: { ok: false, error: 'Uploaded file is empty.' } }],
  ['that nobody confirmed', (dump: string) => dump, { confirm: '' }, { data: { error: 'needsImportConfirmation' } }],
])('a dump %s changes nothing', async (_case, change, fields, answer) => {
  const dump = change(await exported())
  // Deleted after the export, so an import that ran in spite of the refusal would show by bringing
  // row 1 back.
  await mariadb.db.execute('DELETE FROM Things WHERE Id = 1')
  expect(await send('/setup/import', dump, { confirm: '1', ...fields })).toMatchObject(answer)
  expect(await things()).toEqual(THINGS.slice(1))
  // Without this folder there was no safety export either: the refusal comes before any
  // preparation to replace.
  expect(readdirSync(folder)).not.toContain('backups')
})

// The first two statements succeed and the third fails, as there is no table `Nowhere`. MariaDB
// commits at each DROP and CREATE, so no rollback could bring `Things` back; its content has to be
// put back from a copy.
test.each(['/setup/import', '/admin/remote-db-restore'])('what %s has broken off comes back', async (path) => {
  const dump = 'DROP TABLE IF EXISTS Things; CREATE TABLE Others (Id INT); INSERT INTO Nowhere VALUES (1)'
  expect(await send(path, dump)).toMatchObject({
    ok: false,
    error: { message: expect.stringContaining('Nowhere') },
  })
  expect(await things()).toEqual(THINGS)
  expect(await mariadb.tables()).not.toContain('Others')
})

// Each statement follows a DROP of `Things`, so the rows show whether the database is whole again
// after the refusal. The cases cover files, accounts, other databases, and statements that are put
// together only while they run.
test.each([
  "SELECT Code FROM Things INTO OUTFILE '/tmp/things'",
  "SELECT Code FROM Things /*!INTO DUMPFILE '/tmp/things'*/",
  "CREATE OR REPLACE USER thief IDENTIFIED BY 'x'",
  'GRANT ALL ON *.* TO thief',
  "SET @a = 'GRANT ALL ON *.* TO thief'; PREPARE b FROM @a",
  'CREATE TABLE Others AS SELECT * FROM `information_schema` . schemata',
  "SET sql_mode = CONCAT('NO_BACKSLASH', '_ESCAPES'); SELECT '\\' INTO OUTFILE '/tmp/things' -- '",
])('a dump may not reach beyond its database: %s', async (statement) => {
  // The pattern fits both refusals, "This dump reaches beyond" and "This dump reads quotes". The
  // last case gets the second: its SET joins the mode's name from two pieces, so only the
  // session's value, read after the SET, shows it.
  expect(await send('/setup/import', `DROP TABLE Things; ${statement}`)).toMatchObject({
    error: { code: 'IMPORT_FAILED', message: expect.stringMatching(/^This dump re/) },
  })
  expect(await things()).toEqual(THINGS)
})

test('dumps of other programs fill this database, whatever theirs is called', async () => {
  // Statements that choose a database are skipped, so `club` is neither made nor used. Words such
  // as INTO OUTFILE inside a text, or `execute` as a column's name, are content and must not cause
  // a refusal. The closing comment is needed, since a dump with this first line counts as cut off
  // without it.
  const dump = `-- MySQL dump 10.13  Distrib 8.0.36, for Win64 (x86_64)
    /*!40101 SET NAMES utf8mb4 */;
    SET SQL_MODE = "NO_AUTO_VALUE_ON_ZERO"; SET time_zone = "+00:00"; START TRANSACTION;
    CREATE DATABASE /*!32312 IF NOT EXISTS*/ \`club\` /*!40100 DEFAULT CHARACTER SET utf8mb4 */; USE \`club\`;
    DROP TABLE IF EXISTS \`Things\`; CREATE TABLE \`Things\` (\`Id\` int, \`execute\` text) ENGINE=InnoDB;
    LOCK TABLES \`Things\` WRITE; /*!40000 ALTER TABLE \`Things\` DISABLE KEYS */;
    INSERT INTO \`Things\` VALUES (1, 'INTO OUTFILE mysql.user'); UNLOCK TABLES; COMMIT;
    -- Dump completed on 2026-05-16 18:00:00`
  expect(await send('/setup/import', dump)).toMatchObject({ data: { ok: true } })
  expect(await things()).toEqual([{ Id: 1, execute: 'INTO OUTFILE mysql.user' }])
})

test('the tables of a dump from Windows, which names them in lower case, take the places of those here', async () => {
  await mariadb.db.execute('CREATE TABLE Tournament (ToId INT)')
  // Lowers the whole match, keyword included: "CREATE TABLE `Things`" goes on as "CREATE table
  // `things`".
  const dump = (await exported()).replace(/(TABLE|EXISTS|INTO) `\w+`/g, (name) => name.toLowerCase())
  const tables = await mariadb.tables()
  await mariadb.db.execute('DELETE FROM Things')
  expect(await send('/setup/import', dump)).toMatchObject({ data: { ok: true } })
  expect(await things()).toEqual(THINGS)
  // Equal lists mean that the tables kept their former spelling and that no second set in lower
  // case stands beside them.
  expect((await mariadb.tables()).sort()).toEqual(tables.sort())
})

test('a download whose connection is lost says so, ends incomplete, and harms nobody else', async () => {
  // Eight such rows make 64 MB, so that the export's query is still running when it is looked for
  // while nobody reads the answer. Each row is inserted by itself to keep the statements small.
  const long = { Id: 9, Code: 'long', Picture: Buffer.alloc(8_000_000, 1) }
  for (let Id = 10; Id < 18; Id++) await mariadb.db.transaction(insertRows('Things', [{ ...long, Id }]))
  // By `fetch`, whoever reads late loses what came last before the end.
  const answer: IncomingMessage = (await once(get(`${server.apiBaseUrl}/setup/export`), 'response'))[0]
  // The search does not find itself, because its own text begins with `SELECT id` and not with
  // `SELECT *`.
  const running = `SELECT id FROM information_schema.processlist WHERE info LIKE 'SELECT * FROM%Things%' AND db = DATABASE()`
  const find = async () => {
    const found = await mariadb.db.query<{ id: number }>(running)
    // No rows give 0, which is falsy and makes `waitUntil` ask again.
    return found.length && found
  }
  const [connection] = await vi.waitUntil(find, { timeout: 30_000 })
  await mariadb.db.execute(`KILL ${connection!.id}`)
  let end = ''
  // In latin1 each byte is one character, so the picture's bytes cannot disturb the text. Only the
  // last 200 characters are kept, enough for the message at the end.
  answer.setEncoding('latin1').on('data', (part) => {
    end = (end + part).slice(-200)
  })
  // The answer must break off and not end normally, or a client would take the part it got for a
  // whole dump.
  await expect(once(answer, 'end')).rejects.toThrow('aborted')
  expect(end).toContain('EXPORT FAILED')
  expect(await exported()).toContain('FOREIGN_KEY_CHECKS=1;')
})

test('everybody else is refused while a dump is read, and served afterwards', async () => {
  const lock = `'${mariadb.connection.dbName}'`
  // Puts a wait of up to 60 seconds before the dump's last line. As long as the test holds the
  // lock of that name, the import stands still there, and the test can look at the server in the
  // middle of it.
  const dump = (await exported()).replace(/(?=SET FOREIGN_KEY_CHECKS=1)/, `SELECT GET_LOCK(${lock}, 60);\n`)
  // Fetched before the import, to show that a database already handed out refuses its queries as
  // well.
  const earlier = databases.tenant(readConfig(), '')
  // A lock of GET_LOCK belongs to one connection, so taking and releasing it have to happen on the
  // same one.
  const imported = await mariadb.db.exclusive(async (db) => {
    await db.query(`SELECT GET_LOCK(${lock}, 0)`)
    const answer = send('/setup/import', dump)
    const isRefused = async () => (await server.fetch('/api/v1/tournaments/current')).status === 503
    await vi.waitUntil(isRefused, { timeout: 30_000 })
    expect(await send('/setup/import', dump)).toMatchObject({ error: { code: 'BUSY' } })
    await expect(earlier.query('SELECT 1')).rejects.toMatchObject({ code: 'BUSY', status: 503 })
    await db.query(`SELECT RELEASE_LOCK(${lock})`)
    // Wrapped in an object because an async function waits for a promise that it returns, and
    // `exclusive` would then last until the import is over.
    return { answer }
  })
  expect(await imported.answer).toMatchObject({ data: { ok: true } })
  expect((await server.fetch('/api/v1/tournaments/current')).status).not.toBe(503)
})

test('a start puts back what the last run of the server left half replaced', async () => {
  // The import is there for its safety export, which holds the rows of `THINGS`. A marker beside
  // it, with the connection as its content, then makes it look like a replacement that was broken
  // off.
  const dump = await exported()
  await send('/setup/import', dump)
  const [safety] = readdirSync(join(folder, 'backups/_pre_import'))
  writeFileSync(
    join(folder, 'backups/_pre_import', `${safety}.unfinished`),
    JSON.stringify(readConfig().dbTenants.default),
  )
  await mariadb.db.execute('DROP TABLE Things')
  // One that had not begun to replace anything.
  writeFileSync(join(folder, 'backups/_pre_import/2027.sql.unfinished'), '')

  await resumeReplacements(databases)
  // `resumeReplacements` returns while the work still goes on, and until that ends requests are
  // refused.
  expect((await server.fetch('/api/v1/tournaments/current')).status).toBe(503)
  // Three files lie there at first: the safety export, its marker and the marker for 2027. Once
  // both markers are gone, one file is left and the loop ends.
  while (safetyExports().length > 1) await pause(20)
  expect(await things()).toEqual(THINGS)
})

test('a stored password goes to no other server', async () => {
  const read = async () => (await server.send('GET', '/admin/remote-db-config.get')).data
  expect(await read()).toMatchObject({ driver: 'mysql', host: '127.0.0.1', charset: 'utf8mb4', hasPassword: true })
  const { port, dbName: database, user } = mariadb.connection
  // `club` is not yet in the config, so the first save starts from the connection of `default` and
  // its password; the second starts from what the first has stored.
  const club = { tenantKey: 'club', host: '127.0.0.1', port, database, user }
  const save = (changes: object) => server.send('POST', '/admin/remote-db-config.save', { ...club, ...changes })
  expect((await save({ database: 'other' })).data).toMatchObject({ database: 'other', hasPassword: true })
  expect((await save({ host: 'elsewhere.example' })).data).toMatchObject({ hasPassword: false })
  expect(await save({ host: ' ' })).toMatchObject({ status: 400, error: { code: 'HOST_REQUIRED' } })
})

test('administration tools test, describe, download and restore an installation', async () => {
  const post = (name: string, body = {}) => server.send('POST', `/admin/remote-db-${name}`, body)
  const { dbName } = mariadb.connection
  expect((await post('test')).data).toMatchObject({ ok: true, tenantKey: 'default', databaseName: dbName })
  expect((await post('info')).data).toMatchObject({ available: true, tableCount: expect.any(Number), host: dsnOf() })
  // The port 1 stands for a server that does not answer.
  expect(await post('test', { dsn: 'mysql:host=127.0.0.1;port=1;dbname=x' })).toMatchObject({
    status: 500,
    error: { code: 'REMOTE_DB_CONNECT_FAILED' },
  })
  // For a download, an unknown key falls back to the connection of `default`, while the name of
  // the file still shows the key, with its space and slash as underscores.
  const answer = await server.fetch('/api/v1/admin/remote-db-backup', {
    method: 'POST',
    body: '{"tenantKey":"club A/1"}',
  })
  expect(answer.headers.get('Content-Disposition')).toMatch(/filename="marwen-club_A_1-\d{8}_\d{6}\.sql"/)
  const dump = await answer.text()
  // Made after the dump, so it can only vanish if a restore also drops tables that the dump does
  // not name. The mistyped key must leave it in place.
  await mariadb.db.execute('CREATE TABLE Others (Id INT)')
  expect(await send('/admin/remote-db-restore', dump, { tenantKey: 'defualt' })).toMatchObject({
    error: { code: 'UNKNOWN_TENANT' },
  })
  expect(await mariadb.tables()).toContain('Others')
  expect(await send('/admin/remote-db-restore', dump)).toMatchObject({
    data: { restoredStatements: expect.any(Number) },
  })
  expect(await mariadb.tables()).not.toContain('Others')
  expect(await things()).toEqual(THINGS)
})

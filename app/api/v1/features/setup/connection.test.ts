/*
 * Checks which password and certificate readConnection attaches to a described connection, and
 * which installation findIanseo settles on when it climbs from a folder. The connection tests work
 * on plain objects alone, while the last test writes configuration files into a folder of its own.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { useFolder } from '../../../../../tests/support/folder'
import { readConnection } from './connection'
import { findIanseo } from './ianseo-installation'

const ianseo = { host: 'db', user: 'ianseo', pass: 'of Ianseo', dbName: 'ianseo', ianseoRoot: '/srv/ianseo' }
/**
 * Carries no charset, unlike the DSN that readConnection builds. Accounts are compared by host,
 * port, socket and user, so the two still match.
 */
const stored = { dsn: 'mysql:host=db;port=3307;dbname=marwen', user: 'marwen', pass: 'stored' }
const firstRun = { dbTenants: {}, isFirstRun: true }
const configured = { dbTenants: { default: stored } }

// On a first run the whole DSN must equal Ianseo's on port 3306, so `db;host=evil` gets no
// password. Once configured, the database name may differ, but port 3308 or a socket smuggled into
// the name makes it another account.
test.each([
  ['Ianseo’s database', firstRun, {}, 'of Ianseo'],
  ['another host', firstRun, { host: 'evil' }, ''],
  ['another database', firstRun, { dbName: 'other' }, ''],
  ['a host that names two', firstRun, { host: 'db;host=evil' }, ''],
  ['what is typed', firstRun, { pass: ' x ' }, ' x '],
  ['another database of the stored user', configured, { port: 3307, user: 'marwen' }, 'stored'],
  ['a database that names a socket', configured, { dbName: 'x;unix_socket=/evil', port: 3307, user: 'marwen' }, ''],
  ['another port', configured, { port: 3308, user: 'marwen' }, ''],
  ['another user', configured, { port: 3307 }, ''],
  ['another host, once configured', configured, { host: 'evil', port: 3307, user: 'marwen' }, ''],
])('the password for %s', (_, config, changes, pass) => {
  expect(readConnection({ host: 'db', user: 'ianseo', dbName: 'ianseo', ...changes }, config, ianseo).pass).toBe(pass)
})

test('a stored password goes only to whoever proves by the kept certificate that it is his, a typed one to whoever answers', () => {
  const kept = { dbTenants: { default: { ...stored, ca: 'kept' } } }
  const wanted = { host: 'db', port: 3307, user: 'marwen', dbName: 'marwen' }
  expect([readConnection(wanted, kept).ca, readConnection({ ...wanted, pass: 'x' }, kept).ca]).toEqual([
    'kept',
    undefined,
  ])
})

// An empty string counts as 0, 33.5 is no integer and 65536 lies one above the range.
test.each([0, 65536, '', 'x', 33.5])('the port %j is read as 3306', (port) => {
  const { dsn } = readConnection({ host: ' db ', user: 'u', dbName: 'marwen', port }, firstRun)
  expect(dsn).toBe('mysql:host=db;port=3306;dbname=marwen;charset=utf8mb4')
})

test('a connection takes a host, a database and a user', () => {
  expect(() => readConnection({ host: 'db', user: 'u' }, firstRun)).toThrow('host, dbName and user are required')
})

const root = useFolder()

test('Ianseo is found around the server, up to seven folders above, by a complete configuration', () => {
  const place = (folder: string, config: string) => {
    mkdirSync(join(root, folder, 'Common'), { recursive: true })
    writeFileSync(join(root, folder, 'Common/config.inc.php'), config)
    writeFileSync(join(root, folder, 'Common/Fun_DB.inc.php'), '')
  }
  place(
    '.',
    `<?php
    $CFG->W_HOST = 'localhost';
    // $CFG->W_USER = 'old';
    $CFG->W_USER="ianseo";
    $CFG->W_PASS = 'it\\'s "a" \\\\ secret';
    $CFG->DB_NAME = 'ianseo';`,
  )
  // Both landmark files are there, but user, password and database name are not, so the search
  // goes on to the folder above.
  place('a/b', "<?php $CFG->W_HOST = 'elsewhere';")
  const found = {
    host: 'localhost',
    user: 'ianseo',
    pass: 'it\'s "a" \\ secret',
    dbName: 'ianseo',
    ianseoRoot: root,
  }
  // Eight folders are looked at, the start included: from `g` the root is the eighth, from `h` it
  // would be the ninth.
  expect(findIanseo(join(root, 'a/b/c/d/e/f/g'))).toEqual(found)
  expect(findIanseo(join(root, 'a/b/c/d/e/f/g/h'))).toBeUndefined()
})

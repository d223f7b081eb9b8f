/*
 * Runs the database service on real SQLite files in a temporary folder that each test gets anew.
 * Tests change rows through the service, or close it and alter the file from outside, then read
 * back what the next opening, copy or restore has made of it. Of node:fs, the rename alone is
 * replaced, by one that can be told to fail a number of times. The service opens its file on first
 * use, so start() alone touches nothing on the disk.
 */
import type * as Fs from 'node:fs'
import { copyFileSync, existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import Sqlite from 'better-sqlite3'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { insertRow } from '../../core/db/statements'
import { codedError } from '../../core/errors'
import { createDesktopDbService, type DesktopDbService } from './desktop-db.service'

/** How often Windows still refuses to replace a file, which a virus scanner reads. */
const scanner = vi.hoisted(() => ({ reads: 0 }))
// Vitest moves this call above the imports, so the counter has to come from vi.hoisted to exist by
// then.
vi.mock('node:fs', async (load) => {
  const fs = await load<typeof Fs>()
  const renameSync: typeof Fs.renameSync = (...paths) => {
    // With reads at 2, two renames fail and the third goes through. The first condition stops the
    // counter at 0; below that it would count as true again and fail the renames that follow.
    if (scanner.reads && scanner.reads--) throw codedError('EPERM', 'EPERM: operation not permitted, rename')
    fs.renameSync(...paths)
  }
  return { ...fs, renameSync }
})

let folder: string
let service: DesktopDbService
const at = (file: string) => join(folder, file)
const start = () => {
  service = createDesktopDbService({ dataFolder: at('data/user') })
  return service.database
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'marwen-'))
  start()
})
afterEach(() => {
  service.close()
  rmSync(folder, { recursive: true })
})

const addClub = (name: string) =>
  service.database.transaction([insertRow('Countries', { CoTournament: 1, CoCode: name, CoName: name })])
const clubs = async () =>
  (await service.database.query<{ CoCode: string }>('SELECT CoCode FROM Countries ORDER BY CoId')).map(
    (row) => row.CoCode,
  )
const count = async (table: string) =>
  (await service.database.query<{ rows: number }>(`SELECT COUNT(*) AS rows FROM ${table}`))[0]?.rows

test('makes a new database with its reference rows and settings, and keeps changes at the next start', async () => {
  expect(service.initialize()).toEqual({ initialized: true, dbPath: at('data/user/marwen.sqlite') })
  const tables = ['Grids', 'Phases', 'Targets', 'ModulesParameters', 'MwSchemaVersion', 'MwUpdateState']
  const rows = () => Promise.all(tables.map(count))
  const initial = await rows()
  expect(initial).toEqual([256, 13, 12, 5, 1, 1])

  await service.database.execute("UPDATE ModulesParameters SET MpValue = 'en' WHERE MpParameter = 'locale'")
  service.close()
  start()
  // A second start runs over the same file and must neither add the reference rows again nor put
  // the default settings back.
  expect(await rows()).toEqual(initial)
  const locale = "SELECT MpValue FROM ModulesParameters WHERE MpParameter = 'locale'"
  expect(await service.database.query(locale)).toEqual([{ MpValue: 'en' }])
})

test('gives the tables of an older file their new columns', async () => {
  service.initialize()
  service.close()
  const older = new Sqlite(at('data/user/marwen.sqlite'))
  // One table is missing, one has a column of its own, one spells a column in lower case, and one
  // has nothing but its key. SQLite ignores case in column names, so adding PhToRetake beside
  // phtoretake would fail.
  older.exec(`
    DROP TABLE Finals;
    DROP TABLE Entries; CREATE TABLE Entries (EnId INTEGER PRIMARY KEY, EnTournament INTEGER, Own TEXT);
    INSERT INTO Entries VALUES (7, 1, 'kept');
    DROP TABLE Photos; CREATE TABLE Photos (PhEnId INTEGER PRIMARY KEY, phtoretake);
    INSERT INTO Photos VALUES (7, 1);
    DROP TABLE Qualifications; CREATE TABLE Qualifications (QuId INTEGER PRIMARY KEY);
    INSERT INTO Qualifications VALUES (7);
  `)
  older.close()

  const db = start()
  expect(await db.query('SELECT EnId, Own, EnPays, EnMainInfoUpdate FROM Entries')).toEqual([
    { EnId: 7, Own: 'kept', EnPays: 1, EnMainInfoUpdate: '' },
  ])
  expect(await db.query('SELECT PhPhotoEntered, PhPhoto, PhToRetake AS again FROM Photos')).toEqual([
    { PhPhotoEntered: '0000-00-00 00:00:00', PhPhoto: Buffer.alloc(0), again: 1 },
  ])
  expect(await db.query('SELECT QuTimestamp FROM Qualifications')).toEqual([{ QuTimestamp: null }])
  expect(await count('Finals')).toBe(0)
})

test('starts afresh after an opening that failed', async () => {
  service.initialize()
  service.close()
  const file = at('data/user/marwen.sqlite')
  copyFileSync(file, at('sound.sqlite'))
  writeFileSync(file, 'no database at all, but long enough to be taken for one'.repeat(20))
  // The handle is stored only when opening succeeds, so the next call after this failure opens the
  // file again.
  expect(() => service.initialize()).toThrow('file is not a database')
  copyFileSync(at('sound.sqlite'), file)
  expect(await clubs()).toEqual([])
})

test('reports on the file', () => {
  const { tableCount, databaseSizeBytes, ...health } = service.health()
  expect(health).toEqual({
    initialized: true,
    dbPath: at('data/user/marwen.sqlite'),
    engine: 'SQLite',
    journalMode: 'delete',
    foreignKeys: 0,
  })
  expect(tableCount).toBeGreaterThan(100)
  expect(databaseSizeBytes).toBeGreaterThan(100_000)
})

test('a full disk fails the whole change, in words that the page translates', async () => {
  await addClub('A')
  // SQLite does not set this limit below the present size, so the file simply cannot grow any
  // more. Club B alone might still fit; the large flag does not, and must take B back with it.
  await service.database.execute('PRAGMA max_page_count = 1')
  const flag = insertRow('Flags', { FlTournament: 1, FlCode: 'A', FlSVG: new Uint8Array(1_000_000) })
  const refused = service.database.transaction([insertRow('Countries', { CoTournament: 1, CoCode: 'B' }), flag])
  await expect(refused).rejects.toThrow('errors.diskFull')
  expect(await clubs()).toEqual(['A'])
})

test('a power cut takes back nothing that was saved', async () => {
  // 3 is EXTRA: SQLite also syncs the folder once the journal is deleted, so that a finished
  // change is not rolled back after a power cut.
  expect(await service.database.query('PRAGMA synchronous')).toEqual([{ synchronous: 3 }])
})

test('copies what is committed, whatever is under way', async () => {
  await addClub('A')
  let copied: Promise<unknown> | undefined
  const underWay = service.database.exclusive(async (db) => {
    // So much that the database writes it out early, and locks the file for it.
    await db.transaction([insertRow('Flags', { FlTournament: 1, FlCode: 'A', FlSVG: new Uint8Array(20_000_000) })])
    // Starts while the flag is written but not committed, and is awaited only after the throw,
    // since the copy may have to retry until the lock is gone.
    copied = service.backupTo(at('backup.sqlite'))
    await pause(20)
    throw new Error('undone')
  })
  await expect(underWay).rejects.toThrow('undone')
  await copied
  const backup = new Sqlite(at('backup.sqlite'))
  expect(backup.prepare('SELECT CoCode, (SELECT COUNT(*) FROM Flags) AS flags FROM Countries').all()).toEqual([
    { CoCode: 'A', flags: 0 },
  ])
  backup.close()
})

test('puts a snapshot in the place of the file', async () => {
  await addClub('A')
  await service.backupTo(at('backup.sqlite'))
  await addClub('B')
  const underWay = service.database.exclusive(async (db) => {
    await db.transaction([insertRow('Countries', { CoTournament: 1, CoCode: 'C' })])
  })
  scanner.reads = 2
  // Called while the change above still holds the queue, so C is written first and then goes
  // together with B: the snapshot is older than both.
  const answer = service.replaceDatabase(at('backup.sqlite'))
  await underWay
  expect(await answer).toEqual({ ok: true, restoredFrom: at('backup.sqlite') })
  expect(await clubs()).toEqual(['A'])
  expect(readdirSync(at('data/user'))).toEqual(['marwen.sqlite'])
})

test('carries out what a closed window has sent, but nothing more of one that was cut off', async () => {
  const [closed, cutOff] = [new AbortController(), new AbortController()]
  const add = (code: string) => [insertRow('Countries', { CoTournament: 1, CoCode: code })]
  const waiting: Promise<unknown>[] = []
  await service.database.exclusive(async () => {
    // Not awaited here: both wait for the queue that this block holds, and would never get their
    // turn.
    waiting.push(service.databaseFor(closed.signal).transaction(add('A')))
    waiting.push(service.databaseFor(cutOff.signal).transaction(add('B')))
    // An abort without a reason carries no CUT_OFF code, so its change still runs. The other is
    // refused when its turn comes and it asks for the connection.
    closed.abort()
    cutOff.abort(codedError('CUT_OFF', 'cut off'))
  })
  expect((await Promise.allSettled(waiting)).map(({ status }) => status)).toEqual(['fulfilled', 'rejected'])
  expect(await clubs()).toEqual(['A'])
})

test('refuses a snapshot that is damaged or no database of its own', async () => {
  await addClub('A')
  // A sound database without the table Tournament: it passes the integrity check and fails on its
  // content.
  new Sqlite(at('other.sqlite')).exec('CREATE TABLE Other (a)').close()
  writeFileSync(at('text.sqlite'), 'text '.repeat(500))
  await expect(service.replaceDatabase(at('other.sqlite'))).rejects.toThrow('This file holds no Marwen database')
  await expect(service.replaceDatabase(at('text.sqlite'))).rejects.toThrow('file is not a database')
  await expect(service.replaceDatabase(at('missing.sqlite'))).rejects.toThrow('ENOENT')
  expect(await clubs()).toEqual(['A'])
  // The database is still open, so initialize() tidies nothing itself; the failed attempts must
  // have removed their file.
  expect(existsSync(`${service.initialize().dbPath}.incoming`)).toBe(false)
})

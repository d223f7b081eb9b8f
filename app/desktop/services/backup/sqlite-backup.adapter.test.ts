/*
 * Runs the backup adapter and a real database service together in one folder on the disk, and
 * checks the files, lists and rows that come out. Before each test both are made anew at a fixed
 * time; afterwards the database is closed and the folder emptied. Clubs serve as marker rows:
 * reading them back after a restore tells which state has returned. To play a restart or a crash,
 * a test calls start() again, and the new adapter remembers nothing of the earlier one.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFolder } from '../../../../tests/support/folder'
import { insertRow } from '../../../core/db/statements'
import { readZip } from '../../../recovery/zip-reader'
import { createDesktopDbService, type DesktopDbService } from '../desktop-db.service'
import { createSqliteBackupAdapter, type SqliteBackupAdapter } from './sqlite-backup.adapter'

const dataFolder = useFolder()
const recoveryPage = join(import.meta.dirname, '../../../recovery/index.html')
let dbService: DesktopDbService
let backups: SqliteBackupAdapter
const start = () => {
  dbService = createDesktopDbService({ dataFolder })
  backups = createSqliteBackupAdapter({ dataFolder, dbService, appVersion: '1.2.0', recoveryPage })
}

beforeEach(() => {
  // Only Date is faked: the pauses inside the services, and setImmediate below, go on in real
  // time. Month 7 is August, hence 2026-08-23_09-05 in the names.
  vi.useFakeTimers({ now: new Date(2026, 7, 23, 9, 5), toFake: ['Date'] })
  start()
})
afterEach(() => {
  vi.useRealTimers()
  dbService.close()
  for (const name of readdirSync(dataFolder)) rmSync(join(dataFolder, name), { recursive: true })
})

const addClub = (code: string) =>
  dbService.database.transaction([insertRow('Countries', { CoTournament: 1, CoCode: code })])
const clubs = async () =>
  (await dbService.database.query<{ CoCode: string }>('SELECT CoCode FROM Countries ORDER BY CoId'))
    .map(({ CoCode }) => CoCode)
    .join(' ')
const copiesIn = (code: string) => readdirSync(join(dataFolder, 'marwen/backups', code)).sort()
const ids = async () => (await backups.listBackups()).map(({ id }) => id)

test('a copy is filed under the code of its competition, with a manifest that describes it', async () => {
  // É, é and the slash each become an underscore, so 'Été/26' turns into '_t__26'. Listing and
  // validating below get the raw code again and must arrive at the same folder.
  const { manifest } = await backups.createBackup({ tournamentCode: 'Été/26', tournamentId: 7 })
  expect(manifest).toMatchObject({
    appVersion: '1.2.0',
    reason: 'manual',
    runtime: 'desktop',
    tournamentCode: '_t__26',
    tournamentId: 7,
    schemaVersion: null,
    checksum: expect.stringMatching(/^sha256:[0-9a-f]{64}$/),
    backupFile: '_t__26_2026-08-23_09-05_manual.sqlite',
  })
  expect(copiesIn('_t__26')).toEqual([
    '_t__26_2026-08-23_09-05_manual.manifest.json',
    '_t__26_2026-08-23_09-05_manual.sqlite',
  ])
  const [listed] = await backups.listBackups({ tournamentCode: 'Été/26' })
  expect(listed).toMatchObject({ ...manifest, exists: true })
  expect(await backups.validateBackup({ backupId: listed!.id, tournamentCode: 'Été/26' })).toMatchObject({
    ok: true,
    checks: { fileExists: true, checksum: true, manifestReadable: true, integrity: true },
  })
})

test('a restore brings back every competition, and keeps what it replaces in a copy of its own each time', async () => {
  await addClub('A')
  await backups.createBackup()
  const [backupId] = await ids()
  // The first round replaces 'A B' and the second 'A C'. Both safety copies fall in the same
  // minute, so the second gets '-2', and restoring that one must bring 'A C'.
  for (const code of ['B', 'C']) {
    await addClub(code)
    await backups.restoreBackup({ backupId: backupId! })
    expect(await clubs()).toBe('A')
  }
  const before = 'global_2026-08-23_09-05_before_restore'
  expect((await ids()).sort()).toEqual([before, `${before}-2`, backupId])
  await backups.restoreBackup({ backupId: `${before}-2`, tournamentCode: 'global' })
  expect(await clubs()).toBe('A C')
})

test('what is saved while a restore is prepared is in the safety copy or in the database', async () => {
  await backups.createBackup()
  const [backupId] = await ids()
  let saved = 0
  let restored = false
  // Not awaited, so that the loop can go on saving, one club per turn of the event loop, until the
  // restore is through.
  const restore = backups.restoreBackup({ backupId: backupId! }).then(() => {
    restored = true
  })
  while (!restored) {
    await addClub(String(++saved))
    await new Promise(setImmediate)
  }
  await restore
  const after = await clubs()
  const safety = (await ids()).find((id) => id.includes('before_restore'))!
  await backups.restoreBackup({ backupId: safety })
  // With five clubs saved, the safety copy might hold '1 2 3' and the database '4 5'. Joined they
  // must give each number once and in order: a gap would be a lost club. Either side may be empty,
  // hence trim().
  const all = `${await clubs()} ${after}`.trim().split(' ')
  expect(all).toEqual(Array.from({ length: saved }, (_, index) => String(index + 1)))
})

test.each([
  ['that was changed on the disk', 'errors.copyDamaged', 'global_2026-08-23_09-05_manual'],
  ['that does not exist', 'Backup file not found: other', 'other'],
  ['whose name is a path', 'Backup file not found', '../../global_2026-08-23_09-05_manual'],
])('a copy %s replaces nothing', async (_case, message, backupId) => {
  const { backupPath } = await backups.createBackup()
  await addClub('A')
  const bytes = readFileSync(backupPath)
  // Flipping the lowest bit changes the byte whatever it was, and leaves the file's length alone,
  // so the checksum has to find it.
  bytes[5000] = bytes[5000]! ^ 1
  writeFileSync(backupPath, bytes)
  await expect(backups.restoreBackup({ backupId })).rejects.toThrow(message)
  expect(await clubs()).toBe('A')
  expect(await ids()).toHaveLength(1)
})

test('a start ends what a crash has interrupted: whole copies get their names, the rest goes', async () => {
  await backups.createBackup()
  const [name] = copiesIn('global')
  const folder = join(dataFolder, 'marwen/backups/global')
  const stem = name!.replace('.manifest.json', '')
  const manifest = readFileSync(join(folder, name!), 'utf8')
  // 'whole' has both parts and gets its names; 'cut' has no manifest and goes. The last pair goes
  // too, as its manifest breaks off after 50 characters, without harm to the finished copy of the
  // same name.
  writeFileSync(join(folder, 'global_whole.sqlite.part'), 'copy')
  writeFileSync(join(folder, 'global_whole.manifest.json.part'), manifest)
  writeFileSync(join(folder, 'global_cut.sqlite.part'), 'co')
  writeFileSync(join(folder, `${stem}.sqlite.part`), 'co')
  writeFileSync(join(folder, `${stem}.manifest.json.part`), manifest.slice(0, 50))
  start()
  await backups.createBackup({ tournamentCode: 'A' })
  expect(copiesIn('global')).toEqual([
    `${stem}.manifest.json`,
    `${stem}.sqlite`,
    'global_whole.manifest.json',
    'global_whole.sqlite',
  ])
})

test('a copy that fails costs no older one', async () => {
  await backups.createBackup()
  const before = copiesIn('global')
  // The adapter looks up backupTo on this object when it copies, so the spy still takes effect.
  // The half file must not turn up among the copies.
  vi.spyOn(dbService, 'backupTo').mockImplementation(async (file) => {
    writeFileSync(file, 'half')
    throw new Error('The disk is full')
  })
  await expect(backups.createBackup()).rejects.toThrow('The disk is full')
  expect(copiesIn('global')).toEqual(before)
})

test('the clean-up keeps the latest automatic copies and kits, what was replaced, and all that people made', async () => {
  const make = async (reason: string, hour: number) => {
    vi.setSystemTime(new Date(2026, 7, 23, hour))
    await backups.createRecoveryKit({ reason })
  }
  for (const hour of [1, 2, 3]) await make('auto_startup', hour)
  await make('manual', 0)
  await backups.createBackup({ reason: 'before_restore' })
  // Of the automatic copies from 1, 2 and 3 o'clock the first goes; the kit removed with it is not
  // counted. The manual copy and the one made before a restore, both at midnight, do not use up
  // the two places.
  expect(await backups.cleanupOldBackups({ keepLast: 2 })).toEqual({ deleted: 1 })
  const hours = (names: string[]) => names.map((name) => name.match(/0(\d)-00/)![1]).sort()
  expect(hours(await ids())).toEqual(['0', '0', '2', '3'])
  expect(hours((await backups.listRecoveryKits()).map(({ id }) => id))).toHaveLength(3)
})

test('the copies of a day on which the clock was wrong stay, and push out none of later', async () => {
  const made: string[] = []
  // Copies rank by the order they were made in, not by their dates: after the third round 2015 and
  // 2031 remain, after the fourth 2026 and 2015. The day moves on each round, so the two copies of
  // 2026 differ in name.
  for (const year of [2026, 2031, 2015, 2026]) {
    vi.setSystemTime(new Date(year, 7, 23 + made.length))
    const { manifest } = await backups.createBackup({ reason: 'auto_startup' })
    await backups.cleanupOldBackups({ keepLast: 2 })
    made.unshift(manifest.createdAt)
    expect((await backups.listBackups()).map(({ createdAt }) => createdAt)).toEqual(made.slice(0, 2))
  }
})

test('windows and reloads of one start get one copy and one kit an hour', async () => {
  const open = async (hour: number, minute: number) => {
    vi.setSystemTime(new Date(2026, 7, 23, hour, minute))
    await backups.createBackup({ reason: 'auto_startup' })
    await backups.createRecoveryKit({ reason: 'auto_startup' })
    return [(await ids()).length, (await backups.listRecoveryKits()).length]
  }
  // 10:04 is 59 minutes after the first copy and gets that one back; 10:06 is 61 minutes after it
  // and gets a new one. The kit takes over the copy made just before it.
  expect(await open(9, 5)).toEqual([1, 1])
  expect(await open(10, 4)).toEqual([1, 1])
  expect(await open(10, 6)).toEqual([2, 2])
  dbService.close()
  // The new adapter remembers no copy, so two minutes are enough here.
  start()
  expect(await open(10, 8)).toEqual([3, 3])
})

/** Writes over a part of the closed file, or cuts it off there. */
function damage(at: number, bytes?: Buffer) {
  const file = join(dataFolder, 'marwen.sqlite')
  const content = readFileSync(file)
  writeFileSync(
    file,
    bytes
      ? Buffer.concat([content.subarray(0, at), bytes, content.subarray(at + bytes.length)])
      : content.subarray(0, at),
  )
}

// The damage is passed as a function, since it has to wait until the test has closed the database.
// SQLite would take the empty file for a new database; the service refuses it because a folder of
// copies exists.
test.each([
  ['that begins with something else', () => damage(0, Buffer.alloc(100, 'x'))],
  ['that was cut short', () => damage(50_000)],
  ['that lost all its content', () => damage(0)],
])('a copy takes the place of a file %s, which stays under another name', async (_case, breakFile) => {
  await addClub('A')
  await backups.createBackup()
  const [backupId] = await ids()
  dbService.close()
  breakFile()
  const broken = readFileSync(join(dataFolder, 'marwen.sqlite'))
  start()
  expect(() => dbService.health()).toThrow()
  await backups.restoreBackup({ backupId: backupId! })
  expect(await clubs()).toBe('A')
  expect(readFileSync(join(dataFolder, 'marwen_2026-08-23_09-05_damaged.sqlite')).equals(broken)).toBe(true)
})

test('a start with a damaged table makes no copy, and costs no sound one', async () => {
  await addClub('A')
  await backups.createBackup({ reason: 'auto_startup' })
  const before = await ids()
  // Pages are counted from 1, so page 3 would begin at byte 2 * 4096 = 8192. Spoiling the table's
  // first page leaves the file's header whole: the file opens, and the integrity check finds the
  // damage.
  const [{ page = 0 } = {}] = await dbService.database.query<{ page: number }>(
    "SELECT rootpage AS page FROM sqlite_schema WHERE name = 'Countries'",
  )
  dbService.close()
  damage((page - 1) * 4096, Buffer.alloc(100, 'x'))
  start()
  // A failed attempt is not remembered, so the second hour tries again and fails in the same way.
  for (const hour of [9, 11]) {
    vi.setSystemTime(new Date(2026, 7, 23, hour, 30))
    await expect(backups.createBackup({ reason: 'auto_startup' })).rejects.toMatchObject({ code: 'DATABASE_DAMAGED' })
  }
  expect(await ids()).toEqual(before)
  // The copy made before a restore is not checked for damage, so the broken table does not stand
  // in the way.
  await backups.restoreBackup({ backupId: before[0]! })
  expect(await clubs()).toBe('A')
})

test('a kit holds the database, its health, and the page that shows it', async () => {
  await addClub('A')
  mkdirSync(join(dataFolder, 'marwen/recovery-kits/global'), { recursive: true })
  writeFileSync(join(dataFolder, 'marwen/recovery-kits/global/x.zip.part'), 'left by a crash')
  const { kitPath, kitFilename, diagnostic, manifest } = await backups.createRecoveryKit()
  expect(kitFilename).toBe('global_2026-08-23_09-05_recovery.zip')
  expect(diagnostic).toMatchObject({ checks: { integrity: 'ok', sqlite: 'ok' }, tables: { Countries: 1 }, errors: [] })
  // Node may hand out a Buffer that is a slice of a larger shared block. Copying it gives an
  // ArrayBuffer with just the bytes of the kit.
  const { buffer } = new Uint8Array(readFileSync(kitPath))
  const read = readZip(buffer)
  const textOf = async (name: string) => new TextDecoder().decode(await read(name))
  expect(JSON.parse(await textOf('manifest.json'))).toEqual(manifest)
  expect(JSON.parse(await textOf('diagnostic.json'))).toEqual(diagnostic)
  expect(await textOf('README.txt')).toMatch(/^Marwen Recovery Kit\n=+\n[\s\S]*Open open-kit.html from this ZIP/)
  expect(await textOf('open-kit.html')).toBe(readFileSync(recoveryPage, 'utf8'))
  const [{ sqlitePath } = {}] = await backups.listBackups()
  expect(readFileSync(sqlitePath!).equals((await read('database.sqlite'))!)).toBe(true)
  expect(readdirSync(join(dataFolder, 'marwen/recovery-kits/global'))).toEqual([kitFilename])
})

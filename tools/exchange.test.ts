/*
 * Tests the exchange of versions on real files, with `node:fs` bound to Windows' rules. A version
 * is a folder whose files hold its number, so reading the live server file tells which one is in
 * place. Waiting is replaced by a function that does what another program would do meanwhile, or
 * nothing. The last test covers which files change a build's stamp.
 */
import { closeSync, mkdirSync, openSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { useFolder } from '../tests/support/folder'
import { createExchange, flushVersion } from './exchange.mjs'
import { stampOf } from './stamp.mjs'

// This reaches `exchange.mjs` too: flushing a folder throws there, and a handle left open would
// block the renames.
vi.mock('node:fs', async (load) => (await import('../tests/support/windows-files')).byWindowsRules(await load()))

const folder = useFolder()

function write(file: string, text = '') {
  mkdirSync(dirname(join(folder, file)), { recursive: true })
  writeFileSync(join(folder, file), text)
}

/** A whole Marwen that tells its version. */
function writeVersion(place: string, version: string) {
  for (const file of ['page/index.html', 'web/server.js', 'desktop/main.js']) write(`${place}/${file}`, version)
  return join(folder, place)
}
const running = () => readFileSync(join(folder, 'marwen/web/server.js'), 'utf8')
const left = () => readdirSync(join(folder, '_marwen_updates'))

test('a version that works replaces the former one, and one that does not leaves it', () => {
  const versions = createExchange(folder)
  writeVersion('marwen', '1')
  const next = writeVersion('next', '2')
  flushVersion(next)
  versions.begin(next)
  expect(running()).toBe('2')
  versions.keep()
  // Both the record of the trial and the former version's backup are gone.
  expect(left()).toEqual([])

  versions.begin(writeVersion('next', '3'))
  expect(versions.putBack()).toBe(true)
  expect(running()).toBe('2')
  expect(left()).toEqual([])
})

test('a virus scanner that reads a new version keeps it from nothing', () => {
  // The open file makes the first rename fail with EPERM. The exchange then waits, which closes
  // the file here, and its second try succeeds.
  const read = openSync(join(writeVersion('next', '4'), 'page/index.html'), 'r')
  const versions = createExchange(folder, () => {
    closeSync(read)
    return 'ok'
  })
  versions.begin(join(folder, 'next'))
  expect(running()).toBe('4')
  versions.keep()
})

test('half a version changes nothing', () => {
  writeVersion('marwen', '1')
  rmSync(join(writeVersion('next', '2'), 'desktop'), { recursive: true })
  // The check comes before any rename, so version 1 has not been moved.
  expect(() => createExchange(folder).begin(join(folder, 'next'))).toThrow('lacks desktop/main.js')
  expect(running()).toBe('1')
})

// Each case lists the folders that exist at that moment; `former` stands for the backup. In the
// first there is no backup yet although the record names one, so putting back only removes the
// record.
test.each([
  ['before the first rename', { marwen: '1', next: '2' }],
  ['between the two', { former: '1', next: '2' }],
  ['before the new version has answered', { marwen: '2', former: '1' }],
  ['while the former one comes back', { former: '1' }],
])('a power cut %s leaves the former version', (_moment, places) => {
  rmSync(join(folder, 'marwen'), { recursive: true, force: true })
  const former = '_marwen_updates/backup_marwen_20270101_090503'
  for (const [place, version] of Object.entries(places)) writeVersion(place === 'former' ? former : place, version)
  write('_marwen_updates/untried.json', JSON.stringify({ former: 'backup_marwen_20270101_090503' }))

  const versions = createExchange(folder, () => 'ok')
  // The record is fresh, but nobody renews it during the wait, so the trial counts as cut off
  // rather than busy.
  expect(versions.isCutOff()).toBe(true)
  expect(versions.putBack()).toBe(true)
  expect(running()).toBe('1')
  expect(versions.isCutOff()).toBe(false)
})

test('nobody disturbs a version that is being tried', () => {
  writeVersion('marwen', '1')
  const trying = createExchange(folder)
  trying.begin(writeVersion('next', '2'))
  // While the other exchange waits, the trial renews its record. The loop lets 3 milliseconds pass
  // first, or both times could be equal and the trial would look dead.
  const other = createExchange(folder, () => {
    // Times are told in milliseconds.
    for (const start = Date.now(); Date.now() < start + 3; );
    trying.renew()
    return 'ok'
  })
  expect(other.isBusy()).toBe(true)
  expect(other.isCutOff()).toBe(false)
  trying.keep()
  expect(other.isBusy()).toBe(false)
})

test('only sources make a build count as old', () => {
  for (const file of ['package-lock.json', 'vite.config.ts', 'tools/build.mjs', 'app/main.ts']) write(file)
  const before = stampOf({}, folder)
  // Backups, keys, local settings, sessions and logs come and go while Marwen runs and must not
  // cause a new build.
  for (const file of [
    'app/backups/GLOBAL/copy.json',
    'app/recovery-kits/kit.zip',
    'app/marwen.key',
    'app/ianseo-config.inc.php',
    'app/config/app.local.json',
    'app/tenants/club/backups/copy.sql',
    'app/api/data/sessions.sqlite-journal',
    'app/api/v1/logs/marwen.log',
  ]) {
    write(file)
  }
  expect(stampOf({}, folder)).toBe(before)
  // Even an empty source file changes the stamp, and lying in a folder called `config` does not
  // exclude it.
  write('app/api/v1/config/config.ts')
  expect(stampOf({}, folder)).not.toBe(before)
})

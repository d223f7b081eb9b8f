import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { useDatabase } from '../../../../../tests/support/databases'
import { useTeamServer } from '../../../../../tests/support/team'
import { packageOf, sha256, useUpdateServer } from '../../../../../tests/support/update-server'
import { configWith } from '../../../../../tests/support/web-server'
import { versionOf } from '../../../../core/node/release'
import type { Outcome } from '../../../../core/node/starter'
import { createSignInSettingsStore } from '../auth/sign-in-settings.store'

/**
 * Vitest lifts `vi.mock` above the imports, so what its factories use has to be made in
 * `vi.hoisted`, which runs earlier still. Ordinary imports are not ready there, hence the dynamic
 * ones.
 */
const { clone, starter } = await vi.hoisted(async () => {
  const { mkdtempSync } = await import('node:fs')
  const { tmpdir } = await import('node:os')
  return {
    clone: mkdtempSync(`${tmpdir()}/marwen-`),
    starter: { outcome: {} as Outcome | Promise<Outcome>, tried: [] as string[] },
  }
})
// The code under test looks for `../dist` beside the app folder, which leads it to `dist` within
// the temporary folder.
vi.mock('../../../../core/node/app-folder', () => ({ appFolder: `${clone}/app` }))
vi.mock('../../../../core/node/starter', () => ({
  findHandOver: () => async (prepared: string) => {
    const { readFileSync } = await import('node:fs')
    // One file comes from the package and tells its version, the other holds the settings of the
    // installation. '99.0 ours' thus means the new version with the old settings.
    const texts = ['web/server.js', 'page/page-config.js'].map((file) => readFileSync(`${prepared}/${file}`, 'utf8'))
    starter.tried.push(texts.join(' '))
    // May be a promise that is still open, which lets a test hold the exchange for as long as it
    // needs.
    return starter.outcome
  },
}))

const db = useDatabase('sqlite')
const updates = useUpdateServer()
/**
 * The configuration is given as a function, so the update server's address is read when it is
 * asked for and not while this call is made.
 */
const { server, headersOf } = useTeamServer(db, {
  readConfig: () => configWith({ page: { updateBaseUrl: updates.address } }),
})

const workspace = join(clone, 'dist/_marwen_updates')
const left = () => readdirSync(workspace).sort()
const RUNNING = versionOf()

beforeEach(async () => {
  // Takes the workspace along, so no lock, progress or staged package reaches the next test.
  rmSync(join(clone, 'dist'), { recursive: true, force: true })
  mkdirSync(join(clone, 'dist/marwen/page'), { recursive: true })
  writeFileSync(join(clone, 'dist/marwen/page/page-config.js'), 'ours')
  Object.assign(starter, { outcome: {}, tried: [] })
  // Whoever reaches the server may then do what its owner may.
  await createSignInSettingsStore(db).turn('enabled', false)
  updates.offer('99.0')
})

type Asker = 'owner' | 'stranger'
const apply = (asker: Asker, body: object = {}) => server.send('POST', '/update/apply', body, headersOf(asker))
/**
 * Sends a form with a file and returns just the parsed body, so tests that stage look at `error`
 * and `data` but not at the status.
 */
async function stage(asker: Asker, bytes: Uint8Array) {
  const body = new FormData()
  body.set('file', new File([bytes as BlobPart], 'latest-web.zip'))
  const answer = await server.fetch('/api/v1/update/stage', { method: 'POST', body, headers: headersOf(asker) })
  return answer.json()
}
const progress = async () => (await server.send('GET', '/update/progress')).data

test('the newest version takes over, with the settings of this installation', async () => {
  expect(await progress()).toEqual({ step: 'idle', pct: 0, message: '', ok: true })
  expect(await apply('stranger')).toMatchObject({
    data: { ok: true, latest: '99.0', packageSource: 'remote-fallback', appliedTarget: 'marwen' },
  })
  expect(starter.tried).toEqual(['99.0 ours'])
  expect(await progress()).toMatchObject({ step: 'done', pct: 100, ok: true })
  // Both the package and the lock are gone, and only the progress stays to be read.
  expect(left()).toEqual(['progress.json'])
})

test('a version that does not start leaves its package for another try', async () => {
  starter.outcome = { code: 'UPD_HEALTH_CHECK_FAILED', rolledBack: true }
  const refusal = { status: 502, error: { code: 'UPD_HEALTH_CHECK_FAILED', rolledBack: true } }
  expect(await apply('owner')).toMatchObject(refusal)
  expect(await progress()).toMatchObject({ step: 'error', pct: -1, ok: false })
  // The package is still there, and no `apply.lock` is left beside it.
  expect(left()).toEqual(['latest-web.zip', 'progress.json'])

  starter.outcome = {}
  // Forgets the requests so far. With the checksum of the staged package given, the second try
  // must succeed without a single new one, manifest included.
  updates.asked.length = 0
  expect(await apply('owner', { version: '99.0', sha256: sha256(packageOf('99.0')) })).toMatchObject({
    data: { latest: '99.0', packageSource: 'local-staged' },
  })
  expect(updates.asked).toEqual([])
})

describe('while everybody may do everything, a stranger', () => {
  test('brings no code of his own', async () => {
    const own = packageOf('evil')
    expect(await stage('stranger', own)).toMatchObject({ data: { staged: true, sha256: sha256(own) } })
    const asked = { sha256: sha256(own), version: '100', packageUrl: `${updates.address}/evil.zip` }
    // The stranger's checksum, version and address are dropped. The manifest's checksum does not
    // fit the staged package, so that one is removed and 99.0 is downloaded in its place.
    expect(await apply('stranger', asked)).toMatchObject({ data: { latest: '99.0', packageSource: 'remote-fallback' } })
    expect(starter.tried).toEqual(['99.0 ours'])

    await stage('stranger', own)
    // Now the regular manifest offers nothing. The stranger's own manifest lies on the right host
    // but is no known channel, so it is passed over and the update fails.
    updates.state.manifest = {}
    const manifestUrl = `${updates.address}/evil.json`
    updates.state.files['/evil.json'] = Buffer.from(JSON.stringify(asked))
    expect(await apply('stranger', { ...asked, manifestUrl })).toMatchObject({ ok: false })
    // The one entry comes from the first update above.
    expect(starter.tried).toHaveLength(1)
  })

  test('does not start the server anew by a version that it has', async () => {
    updates.offer(RUNNING)
    // The version 100 that the stranger claims is not believed. The owner may install the running
    // version again.
    expect(await apply('stranger', { version: '100' })).toMatchObject({ status: 403, error: { code: 'UPD_NOT_NEWER' } })
    expect(await apply('owner')).toMatchObject({ data: { latest: RUNNING } })
    expect(starter.tried).toEqual([`${RUNNING} ours`])
  })
})

test('nobody but the owner updates once sign-in is on', async () => {
  await createSignInSettingsStore(db).turn('enabled', true)
  // 'organizer' is not among the askers of the type, hence the cast.
  for (const asker of ['stranger', 'organizer'] as Asker[]) expect(await apply(asker)).toMatchObject({ ok: false })
  expect(starter.tried).toEqual([])
  expect(await apply('owner')).toMatchObject({ ok: true })
})

test.each([
  ['UPD_SHA_MISSING', () => updates.offer('99.0', packageOf('99.0'), { sha256: '' })],
  ['UPD_SHA_MISMATCH', () => updates.offer('99.0', packageOf('99.0'), { sha256: sha256(packageOf('98.0')) })],
  ['UPD_NO_PACKAGE', () => updates.offer('99.0', packageOf('99.0'), { packageUrl: null })],
  ['UPD_FORBIDDEN_HOST', () => updates.offer('99.0', packageOf('99.0'), { packageUrl: 'https://elsewhere.example/a' })],
  ['UPD_DOWNLOAD_UNREACHABLE', () => updates.offer('99.0', packageOf('99.0'), { packageUrl: '/gone.zip' })],
  [
    'UPD_DOWNLOAD_UNREACHABLE',
    () => {
      // The address itself stays on the update server, but it redirects to another host, and that
      // is told as unreachable.
      updates.state.files['/new.zip'] = { redirect: 'http://elsewhere.example/new.zip' }
    },
  ],
  ['UPD_ZIP_OPEN_FAIL', () => updates.offer('99.0', Buffer.from('no archive'))],
  ['UPD_SRC_INVALID', () => updates.offer('99.0', packageOf('99.0', 'desktop/main.js'))],
])('a package is refused by %s', async (code, offer) => {
  // Replaces or alters the offer of 99.0 made before each test.
  offer()
  expect(await apply('owner')).toMatchObject({ ok: false, error: { code } })
  expect(starter.tried).toEqual([])
  expect(await progress()).toMatchObject({ step: 'error' })
  // The lock has to go after a failure too, or no later update could begin.
  expect(existsSync(join(workspace, 'apply.lock'))).toBe(false)
})

test('one update runs at a time, unless its process has died', async () => {
  mkdirSync(workspace, { recursive: true })
  // The parent process is certainly alive and is not this one, so its lock must be respected.
  writeFileSync(join(workspace, 'apply.lock'), JSON.stringify({ pid: process.ppid }))
  const refusal = { status: 409, error: { code: 'UPD_ALREADY_RUNNING' } }
  expect(await apply('owner')).toMatchObject(refusal)
  expect(await stage('owner', packageOf('1'))).toMatchObject({ error: refusal.error })
  expect(readFileSync(join(workspace, 'apply.lock'), 'utf8')).toContain(String(process.ppid))

  // In a container, the process after a crash has the same number.
  for (const pid of [2 ** 30, process.pid]) {
    // 2 ** 30 is above the highest process number that Linux gives out, 2 ** 22, so nobody holds
    // that lock. The second number is this very process, but the lock names another run and so
    // counts as left behind.
    writeFileSync(join(workspace, 'apply.lock'), JSON.stringify({ pid, run: 'former' }))
    expect(await apply('owner')).toMatchObject({ ok: true })
  }
})

test('while this server is being updated, nobody begins anew or replaces the package', async () => {
  let finish = (_outcome: Outcome) => {}
  // The function given to the promise runs at once, so `finish` is the real one before anything
  // calls it.
  starter.outcome = new Promise((resolve) => {
    finish = resolve
  })
  const first = apply('owner')
  await vi.waitUntil(() => starter.tried.length)
  expect(await apply('owner')).toMatchObject({ status: 409, error: { code: 'UPD_ALREADY_RUNNING' } })
  expect(await stage('owner', packageOf('1'))).toMatchObject({ error: { code: 'UPD_ALREADY_RUNNING' } })
  // The refused second update has not overwritten the progress of the first.
  expect(await progress()).toMatchObject({ step: 'verifying' })
  finish({})
  expect(await first).toMatchObject({ data: { latest: '99.0' } })
  expect(left()).toEqual(['progress.json'])
})

/*
 * Runs the release routes against a temporary folder that stands in for an installation, so real
 * files are packed and read back. Before each test the dist folder is rebuilt, the configuration
 * reset and sign-in turned off. Tests change the shared release variable to alter the
 * configuration of the server already running. Publishing is tried against a local address where
 * no answer is expected, so it is tested up to its failure.
 */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { unzipSync } from 'fflate'
import { beforeEach, expect, test, vi } from 'vitest'
import { useDatabase } from '../../../../../tests/support/databases'
import { useTeamServer } from '../../../../../tests/support/team'
import { configWith } from '../../../../../tests/support/web-server'
import type { ReleaseConfig } from '../../config/config'
import { createSignInSettingsStore } from '../auth/sign-in-settings.store'

/**
 * Mocks are lifted above the imports, so the folder has to exist before them. That is also why the
 * Node modules are imported inside the callback.
 */
const { clone } = await vi.hoisted(async () => {
  const { mkdtempSync } = await import('node:fs')
  const { tmpdir } = await import('node:os')
  return { clone: mkdtempSync(`${tmpdir()}/marwen-`) }
})
// The dist folder is expected beside the app folder, which is how everything below lands in the
// temporary one.
vi.mock('../../../../core/node/app-folder', () => ({ appFolder: `${clone}/app` }))

let release: ReleaseConfig
const db = useDatabase('sqlite')
/**
 * The configuration is a function over the variable above, so an assignment within a test reaches
 * the server without a restart.
 */
const { server, headersOf } = useTeamServer(db, { readConfig: () => configWith({ release }) })

const marwen = join(clone, 'dist/marwen')
const INFO = { version: '0.2.16', buildChannel: 'dev', notes: ['First'] }
const BUILT = join(clone, 'dist/db/updates/release-builds/0.2.17')

/**
 * Without a text the file holds its own path, which is enough where only its presence counts.
 */
function write(file: string, text = file) {
  mkdirSync(dirname(join(marwen, file)), { recursive: true })
  writeFileSync(join(marwen, file), text)
}
beforeEach(async () => {
  // With force set, a dist folder that does not exist yet is no error, as before the first test.
  rmSync(join(clone, 'dist'), { recursive: true, force: true })
  for (const file of ['page/index.html', 'page/page-config.js', 'web/server.js', 'stamp']) write(file)
  write('app/config/release-info.json', JSON.stringify(INFO))
  release = { enabled: true, publishToken: 'secret', updatePublishUrl: 'http://127.0.0.1:9/publish' }
  await createSignInSettingsStore(db).turn('enabled', false)
})

const post = (path: string, body: object) => server.send('POST', `/release/${path}`, body, headersOf('owner'))
/**
 * Gives the keys of blocking checks that failed, in the order of the list. Facts are passed over.
 */
const failing = (checks: { key: string; ok: boolean; blocking: boolean }[]) =>
  checks.flatMap(({ key, ok, blocking }) => (blocking && !ok ? key : []))

test('is off unless the configuration says otherwise, and never tells its token', async () => {
  release = {}
  const { data } = await server.send('GET', '/release/info', undefined, headersOf('owner'))
  expect(data).toMatchObject({
    release: { version: '0.2.16', product: 'marwen-module-lite' },
    publish: { enabled: false },
  })
  // Notes are not missing here, since the installed release has one, and no greater version is
  // asked for when it is merely described.
  expect(failing(data.checks)).toEqual(['release_enabled', 'publish_token', 'publish_url'])
  for (const path of ['validate', 'build', 'package', 'publish']) {
    expect(await post(path, {})).toMatchObject({ status: 403, error: { code: 'RELEASE_DISABLED' } })
  }
  release = { enabled: true, publishToken: 'secret' }
  const answer = await server.fetch('/api/v1/release/info', { headers: headersOf('owner') })
  // The raw text is searched, so the token would be found under whatever key it stood.
  expect(await answer.text()).not.toContain('secret')
})

// An empty request falls back to 0.2.16, which does not exceed itself, and brings no notes.
// Version 1.2 has the wrong form but is greater, and its notes shrink to the single line a, so one
// check fails.
test.each([
  [{}, ['notes', 'version_bump']],
  [{ version: '1.2', notes: ' a \n\n' }, ['version_format']],
  [{ version: '0.2.17', notes: ['a'] }, []],
])('finds what %j lacks', async (body, missing) => {
  const { data } = await post('validate', body)
  expect(failing(data.checks)).toEqual(missing)
  expect(data.payload.buildDate).toBe(new Date().toISOString().slice(0, 10))
})

test('packs what runs under its new version, without what belongs to this installation', async () => {
  const { data } = await post('package', { version: '0.2.17', notes: 'A\r\n\r\n B ', buildDate: '2000-01-01' })
  expect(data).toMatchObject({ mode: 'build', build: { version: '0.2.17', zipName: 'marwen-module-lite-0.2.17.zip' } })
  const files = unzipSync(readFileSync(data.build.zipPath))
  // Entries for folders end in a slash and are left out. Of the files written beforehand,
  // page-config.js and stamp must not be in the package.
  expect(
    Object.keys(files)
      .filter((name) => !name.endsWith('/'))
      .sort(),
  ).toEqual(['marwen/app/config/release-info.json', 'marwen/page/index.html', 'marwen/web/server.js'])
  expect(JSON.parse(Buffer.from(files['marwen/app/config/release-info.json']!).toString())).toMatchObject({
    version: '0.2.17',
    notes: ['A', 'B'],
    title: 'Marwen 0.2.17',
    source: 'release-build-web',
  })
  // The new version is written into the package, while the installed release info stays as it was.
  expect(JSON.parse(readFileSync(join(marwen, 'app/config/release-info.json'), 'utf8'))).toEqual(INFO)
  // The record beside the package has to carry the same checksum as the answer.
  expect(JSON.parse(readFileSync(join(BUILT, 'build.json'), 'utf8')).sha256).toBe(data.build.sha256)
})

test('a database is never released', async () => {
  write('web/marwen.sqlite')
  const body = { version: '0.2.17', notes: ['a'] }
  // Validation passes, because no blocking check looks for forbidden files. The refusal comes from
  // the build that follows.
  expect(failing((await post('validate', body)).data.checks)).toEqual([])
  expect(await post('build', body)).toMatchObject({
    status: 400,
    error: { code: 'RELEASE_STAGE_FORBIDDEN_FILES', forbiddenMatches: ['marwen/web/marwen.sqlite'] },
  })
  // Once excluded by a rule, the file is no longer packed, so the same request succeeds. The
  // slashes around the path do not keep the rule from matching.
  release.exclude = ['/marwen/web/marwen.sqlite/']
  expect(await post('build', body)).toMatchObject({ ok: true })
})

test('only a signed-in administrator publishes', async () => {
  const body = { version: '0.2.17', notes: ['a'] }
  // Sign-in is off in these tests, yet neither of these two may publish.
  for (const person of ['stranger', 'organizer'] as const) {
    const answer = await server.send('POST', '/release/publish', body, headersOf(person))
    expect(answer).toMatchObject({ status: 403 })
  }
  // The build succeeds and the sending fails, which is reported as 502. An httpCode of 0 means
  // that no HTTP answer came back.
  expect(await post('publish', body)).toMatchObject({
    status: 502,
    error: { code: 'RELEASE_PUBLISH_FAILED', httpCode: 0 },
  })
})

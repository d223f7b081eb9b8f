// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createAppConfig, createEnvironmentConfig } from './config'
import { DEFAULT_RELEASE_INFO, loadBundledReleaseInfo, normalizeReleaseInfo } from './release-info'

/**
 * Stands in for `fetch` throughout, so that a test can also prove that no file was asked for.
 */
const request = vi.fn<typeof fetch>()
beforeEach(() => vi.stubGlobal('fetch', request))
afterEach(() => {
  vi.unstubAllGlobals()
  // Drops answers that were queued but not used, which would otherwise reach the next test.
  request.mockReset()
  // The tests assign these directly to `window`, so `unstubAllGlobals` does not know of them.
  for (const name of ['MARWEN_CONFIG', 'MARWEN_RELEASE_INFO', 'desktopAPI'] as const) delete window[name]
})

// The second case shows that numbers become text, 2 to '2', and that an empty `buildChannel` falls
// through to `channel`. The third shows that a value that is no record yields the defaults.
test.each([
  [{ version: '1.2.3' }, { appName: 'Marwen', buildChannel: 'dev', title: 'Marwen 1.2.3', environmentName: 'release' }],
  [
    { appVersion: 2, channel: 'stable', buildChannel: '' },
    { version: '2', buildChannel: 'stable' },
  ],
  ['nonsense', { version: '0.0.0', notes: [], source: 'default' }],
])('fills in the release %j', (value, expected) => {
  expect(normalizeReleaseInfo(value)).toMatchObject(expected)
})

test('a release named by the page wins, whatever source it claims', async () => {
  // The claimed source 'me' is overwritten, as 'global' is spread in last.
  window.MARWEN_RELEASE_INFO = { version: '1.2.3', source: 'me' }
  expect(await loadBundledReleaseInfo()).toMatchObject({ version: '1.2.3', source: 'global' })
  expect(request).not.toHaveBeenCalled()
})

test('the desktop host knows the release; when it fails, the file does', async () => {
  // The empty `buildChannel` makes `askHost` take `updateChannel`, hence 'stable' below.
  const getInfo = vi.fn().mockResolvedValueOnce({ appVersion: '0.3.1', buildChannel: '', updateChannel: 'stable' })
  Object.assign(window, { desktopAPI: { app: { getInfo } } })
  const asked = await loadBundledReleaseInfo({ runtime: 'desktop' })
  expect(asked).toMatchObject({ version: '0.3.1', buildChannel: 'stable', source: 'desktop-runtime' })

  getInfo.mockRejectedValueOnce(new Error('gone'))
  // The file names no source, so the record says 'default' although its version was read.
  request.mockResolvedValueOnce(Response.json({ version: '0.3.2' }))
  expect(await loadBundledReleaseInfo({ runtime: 'desktop' })).toMatchObject({ version: '0.3.2', source: 'default' })
})

test('a missing release file leaves the defaults', async () => {
  // `fetch` resolves on a 404; it is the check of `ok` in `readFile` that turns it into a failure,
  // which the loader swallows.
  request.mockResolvedValueOnce(new Response('', { status: 404 }))
  expect(await loadBundledReleaseInfo()).toEqual(DEFAULT_RELEASE_INFO)
})

test('the page configuration goes before the release', () => {
  const releaseInfo = normalizeReleaseInfo({ version: '1.0.0', buildChannel: 'stable', title: 'marwen_v1.0.0' })
  // No page configuration is set yet, so these values come from the release and the built-in
  // defaults.
  expect(createEnvironmentConfig({ releaseInfo })).toMatchObject({
    apiBaseUrl: './api/v1',
    updateChannel: 'stable',
    releaseTitle: 'marwen_v1.0.0',
    environmentName: 'release',
  })
  // Names no `updateChannel`: the expected 'dev' follows from `buildChannel`, which here beats the
  // release's 'stable'.
  window.MARWEN_CONFIG = { apiBaseUrl: '/club/api/v1', buildChannel: 'dev', releaseTitle: 'Club edition' }
  const environmentConfig = createEnvironmentConfig({ releaseInfo })
  expect(environmentConfig).toMatchObject({
    apiBaseUrl: '/club/api/v1',
    updateChannel: 'dev',
    releaseTitle: 'Club edition',
  })
  const appConfig = createAppConfig({ runtime: 'web', environmentConfig })
  expect(appConfig).toMatchObject({ runtime: 'web', appVersion: '1.0.0' })
  // The address for sign-in stays in the environment configuration and must not leak into the app
  // configuration.
  expect(appConfig).not.toHaveProperty('authBaseUrl')
})

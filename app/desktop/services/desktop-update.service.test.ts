/*
 * Checks the choice of feed folder, and runs the update service against an updater made of mocks.
 * `create` gives each test a fresh service, so no status carries over, while the mocks are shared
 * and set up again before each test. Refusals and up-to-date answers are also judged by what was
 * not called.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createDesktopUpdateService, getFeedBaseUrl } from './desktop-update.service'

const SERVER = 'https://updates.example'
const FEED = `${SERVER}/desktop/stable/`

const updater = { check: vi.fn(), download: vi.fn(), quitAndInstall: vi.fn() }
const createUpdater = vi.fn(() => updater)
beforeEach(() => {
  // This also clears implementations that a test has set, so the two defaults below have to come
  // after it.
  vi.resetAllMocks()
  createUpdater.mockReturnValue(updater)
  updater.check.mockResolvedValue({ version: '1.1.0' })
})

const create = (changes: object = {}) =>
  createDesktopUpdateService({
    isInstalled: true,
    currentVersion: '1.0.0',
    updateBaseUrl: SERVER,
    createUpdater,
    ...changes,
  })

// The feed address wins over the package address, blanks around it go, a query stays behind the
// shortened path, and text that is no URL is cut after its last slash.
test.each([
  [{ feedUrl: `${FEED}latest.json`, packageUrl: `${SERVER}/other/a.zip` }, FEED],
  [{ feedUrl: ` ${FEED} ` }, FEED],
  [{ packageUrl: `${FEED}marwen.zip?x=1` }, `${FEED}?x=1`],
  [{ feedUrl: 'desktop/latest.json' }, 'desktop/'],
  [{}, ''],
])('the feed of %j is in %s', (manifest, folder) => {
  expect(getFeedBaseUrl(manifest)).toBe(folder)
})

test('a newer version is downloaded and takes over', async () => {
  const service = create()
  // The mock reports progress itself, so the status can be read while `install` is still waiting
  // for the download.
  updater.download.mockImplementation(async (onProgress) => {
    onProgress(101.7)
    expect(await service.getStatus()).toMatchObject({ phase: 'downloading', progressPercent: 100 })
    onProgress(Number.NaN)
    expect(await service.getStatus()).toMatchObject({ progressPercent: 0, availableVersion: '1.1.0' })
  })
  expect(await service.install({ version: '1.1.0', feedUrl: `${FEED}latest.json` })).toMatchObject({
    phase: 'installing',
    downloadedVersion: '1.1.0',
    ok: true,
    willInstall: true,
  })
  expect(updater.quitAndInstall).toHaveBeenCalledOnce()
  // `latest.json` in the folder and the folder itself give the same feed, so the first updater
  // serves again.
  await service.install({ feedUrl: FEED })
  expect(createUpdater).toHaveBeenCalledOnce()
})

test('nothing is downloaded that is no newer, whoever says so', async () => {
  const service = create()
  // 1.0 counts as equal to 1.0.0, which settles it before a feed is needed.
  expect(await service.install({ version: '1.0' })).toMatchObject({ ok: true, upToDate: true, progressPercent: 100 })
  expect(createUpdater).not.toHaveBeenCalled()
  // Now the manifest promises 1.1.0, but what the updater finds decides.
  updater.check.mockResolvedValue({ version: '1.0.0' })
  expect(await service.install({ version: '1.1.0', feedUrl: FEED })).toMatchObject({ ok: true, upToDate: true })
  expect(updater.download).not.toHaveBeenCalled()
})

// Version 2.0.0 gets past the first comparison, so that the address is what fails: missing, on
// another host, on the right host without https, or not a full URL.
test.each([
  ['No desktop update feed URL is available.', {}],
  ['Package host is not allowed', { feedUrl: 'https://elsewhere.example/latest.json' }],
  ['Package host is not allowed', { feedUrl: 'http://updates.example/latest.json' }],
  ['Package host is not allowed', { feedUrl: 'desktop/latest.json' }],
])('is refused: %s', async (message, manifest) => {
  await expect(create().install({ version: '2.0.0', ...manifest })).rejects.toThrow(message)
  expect(createUpdater).not.toHaveBeenCalled()
})

test('a failed download can be tried again', async () => {
  const service = create()
  updater.download.mockRejectedValueOnce(new Error('HTTP download failed (0): gone'))
  await expect(service.install({ feedUrl: FEED })).rejects.toThrow('gone')
  expect(await service.getStatus()).toMatchObject({ phase: 'error', message: 'HTTP download failed (0): gone' })
  expect(await service.install({ feedUrl: FEED })).toMatchObject({ willInstall: true })
})

test('in development there is nothing to exchange', async () => {
  const service = create({ isInstalled: false })
  expect(await service.getStatus()).toMatchObject({ supported: false, phase: 'disabled' })
  expect(await service.install({ version: '2.0.0', feedUrl: FEED })).toMatchObject({ phase: 'disabled', ok: false })
  expect(createUpdater).not.toHaveBeenCalled()
})

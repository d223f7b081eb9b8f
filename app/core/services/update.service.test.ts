/*
 * Runs the update service against a fake server, which is a stubbed global `fetch`, and a fake API
 * client, `post`. `offer` sets the manifest that the server answers with, a refresh reads it, and
 * applying then works from what the refresh found. The web runtime goes through `post`, the
 * desktop one through `installDesktopUpdate`. The mocks and the list `unsaved` are shared by the
 * tests, and of these the hooks reset `fetch` alone.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { codedError } from '../errors'
import { createUpdateApiRepository } from '../repositories/api/update'
import { createUpdateConfig } from '../updates/update-config'
import { createUpdateService } from './update.service'

const SERVER = 'https://updates.example'
const PACKAGE = `${SERVER}/new.zip`
const request = vi.fn<typeof fetch>()
beforeEach(() => vi.stubGlobal('fetch', request))
afterEach(() => {
  vi.unstubAllGlobals()
  request.mockReset()
})

const post = vi.fn()
const installDesktopUpdate = vi.fn()
const unsaved: unknown[] = []

function create(runtime: 'web' | 'desktop' = 'web', updateBaseUrl = SERVER) {
  const appConfig = { appVersion: '1.0.0', updateChannel: 'stable' }
  return createUpdateService({
    runtime,
    platform: { installDesktopUpdate },
    updateRepository: createUpdateApiRepository({ appConfig, apiClient: { post } as never }),
    configService: {
      getAppConfig: () => appConfig as never,
      getUpdateConfig: () => createUpdateConfig({ updateBaseUrl }),
    },
    saveService: { whenIdle: async () => {}, list: () => unsaved as never },
  })
}
/**
 * Each call gets a new response, because a body can be read once.
 */
const offer = (manifest: object) => request.mockImplementation(async () => Response.json(manifest))

test('a newer version is found on the channel that is asked for', async () => {
  offer({ latest: '1.0.1', packageUrl: '/new.zip', more: 1 })
  // The channel given here wins over the 'stable' of the config, and the relative package path is
  // resolved against the server.
  const state = await create().refreshRemote('dev')
  expect(state).toMatchObject({
    currentVersion: '1.0.0',
    availableVersion: '1.0.1',
    hasUpdate: true,
    channel: 'dev',
    sourceMode: 'remote',
    manifest: { packageUrl: PACKAGE, more: 1, target: 'web' },
  })
  expect(request.mock.calls[0]![0]).toBe(`${SERVER}/api/manifest.php?target=web&channel=dev`)
})

test.each([
  ['a silent server', () => request.mockRejectedValue(new TypeError('Failed to fetch'))],
  ['an error', () => request.mockImplementation(async () => new Response('', { status: 500 }))],
  ['no JSON', () => request.mockImplementation(async () => new Response('<p>'))],
])('%s leaves what the installation knows', async (_name, answer) => {
  // A first refresh finds 2.0.0, so that the failing second one has an offer to drop.
  offer({ version: '2.0.0' })
  const service = create()
  await service.refresh()
  answer()
  expect(await service.refresh()).toMatchObject({ availableVersion: null, hasUpdate: false, sourceMode: 'local' })
})

test('nobody is asked without an update server, or over plain http', async () => {
  await create('web', '').refresh()
  await create('web', 'http://updates.example').refresh()
  expect(request).not.toHaveBeenCalled()
})

test('the browser brings the package where the server does not reach it', async () => {
  offer({ version: '1.1.0', packageUrl: '/new.zip', sha256: 'ab' })
  const service = create()
  await service.refresh()
  // The server fails to download once, the browser then fetches the package and stages it, and the
  // same apply request is sent again. Two calls at once share one run, so there are three posts
  // and not six.
  post.mockRejectedValueOnce(codedError('UPD_DOWNLOAD_UNREACHABLE', 'x')).mockResolvedValue({ data: { ok: true } })
  const [first, second] = await Promise.all([service.applyUpdate(), service.applyUpdate()])
  expect(first).toBe(second)
  expect(first).toMatchObject({ ok: true, mode: 'web-browser-staged', packageUrl: PACKAGE })
  expect(post.mock.calls.map(([path]) => path)).toEqual(['/update/apply', '/update/stage', '/update/apply'])
  expect(post.mock.calls[2]).toEqual(post.mock.calls[0])

  // A wrong checksum is no matter of reach, so the browser does not step in and it stays at one
  // post.
  post.mockClear().mockRejectedValue(codedError('UPD_SHA_MISMATCH', 'SHA-256 mismatch'))
  await expect(service.applyUpdate()).rejects.toThrow('mismatch')
  expect(post).toHaveBeenCalledOnce()

  // With the browser cut off as well, the error of the server comes through.
  post.mockRejectedValue(codedError('UPD_DOWNLOAD_UNREACHABLE', 'x'))
  request.mockRejectedValue(new TypeError('Failed to fetch'))
  await expect(service.applyUpdate()).rejects.toMatchObject({ code: 'UPD_DOWNLOAD_UNREACHABLE' })
})

test('the desktop does not close over what is not saved', async () => {
  offer({ version: '1.1.0', feedUrl: '/desktop/latest.json' })
  const service = create('desktop')
  await service.refresh()
  // One waiting entry is enough to refuse the installation, even though `whenIdle` has resolved.
  unsaved.push({})
  await expect(service.applyUpdate()).rejects.toMatchObject({ code: 'NOT_SAVED_YET' })
  unsaved.pop()
  installDesktopUpdate.mockResolvedValue({ ok: true, willInstall: true })
  expect(await service.applyUpdate()).toEqual({ ok: true, willInstall: true })
  expect(installDesktopUpdate).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ feedUrl: `${SERVER}/desktop/latest.json`, version: '1.1.0' }),
  )
})

// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import type { ServiceLocator } from '../../core/ui/services'
import { createReleaseViewModel } from './release.vm'
import { formatDuration, formatSize, pendingSteps } from './result'
import { compareSemanticVersions, highestSemver } from './versions'

/**
 * Keys are a target and a channel with a space between, such as 'web dev'. A key that is missing
 * here makes the stubbed service below reject, so a test chooses which checks fail by what it
 * leaves out.
 */
const published: Record<string, string> = {}
const warning = vi.fn()
/**
 * The stubbed `t` returns its last text whether or not values stand before it, and leaves
 * placeholders like {version} unfilled.
 */
const services = {
  i18n: { t: (...[, first, second]: unknown[]) => String(second ?? first) },
  toastService: { warning },
  platform: { getAppInfo: async () => ({ appVersion: '0.2.10', buildChannel: 'dev', releaseNotes: ['- A', 'B'] }) },
  configService: {
    getAppConfig: () => ({}),
    getUpdateConfig: () => ({ updateBaseUrl: 'https://updates.example', publishUrl: 'https://updates.example/p' }),
  },
  releaseService: {
    canRun: () => true,
    async getLatestOnlineVersion({ target, channel }: { target: string; channel: string }) {
      const version = published[`${target} ${channel}`]
      if (!version) throw new Error('Online release manifest is unavailable.')
      return { latestOnlineVersion: version }
    },
  },
}
const create = () =>
  createReleaseViewModel({ get: (name: keyof typeof services) => services[name] } as unknown as ServiceLocator)

beforeEach(() => {
  // The keys are deleted one by one because the stub reads this very object, which has to stay the
  // same between tests.
  for (const name of Object.keys(published)) delete published[name]
})

test('the next version is higher than all that is published, wherever', async () => {
  // 'desktop stable' is left out, so one of the four requests fails while the other three still
  // count.
  Object.assign(published, { 'web dev': '0.2.16', 'web stable': '0.2.14', 'desktop dev': '0.2.15' })
  const vm = await create()
  expect(vm.defaults).toMatchObject({ title: 'marwen_v0.2.10', notesText: '- A\nB' })
  expect(await vm.checkLatestOnlineVersion()).toMatchObject({
    latestVersions: { webDev: '0.2.16', desktopStable: '' },
    latestOnlineVersion: '0.2.16',
    suggestedNextVersion: '0.2.17',
    version: '0.2.17',
    title: 'marwen_v0.2.17',
  })
  // An equal version is warned about too. 'soon' cannot be compared at all, and that gives no
  // warning.
  expect(vm.getVersionWarning('0.2.16')).not.toBe('')
  expect(vm.getVersionWarning('0.2.17')).toBe('')
  expect(vm.getVersionWarning('soon')).toBe('')
})

test('what somebody has typed stays', async () => {
  published['web dev'] = '1.0.0'
  const vm = await create()
  // The check is not awaited yet, so both edits fall between its start and its answer.
  const checking = vm.checkLatestOnlineVersion()
  vm.setVersion('2.0.0', { userEdited: true })
  vm.setTitle('Big one', { userEdited: true })
  expect(await checking).toMatchObject({ version: '2.0.0', title: 'Big one', suggestedNextVersion: '1.0.1' })
  // Taking the suggestion replaces the typed version, but the typed title is kept.
  vm.applySuggestedVersion()
  expect(vm.getState()).toMatchObject({ version: '1.0.1', title: 'Big one' })
})

test('without an answer, the release can still be made', async () => {
  const vm = await create()
  expect(await vm.checkLatestOnlineVersion()).toMatchObject({
    version: '0.2.10',
    suggestedNextVersion: '',
    onlineVersionCheckError: 'Online release manifest is unavailable.',
  })
  // Nothing in this file clears the mock. The count is right because the tests above find a
  // published version and so warn of nothing.
  expect(warning).toHaveBeenCalledOnce()
})

test.each([
  [850, '850 ms'],
  [12_345, '12.3 s'],
  [59_960, '1 min 0 s'],
  [119_600, '2 min 0 s'],
  [125_000, '2 min 5 s'],
])('%i ms are %s', (duration, text) => expect(formatDuration(duration)).toBe(text))

test('sizes, versions and steps', () => {
  expect([0, 900_000, 52_428_800].map(formatSize)).toEqual(['', '878.9 KB', '50.0 MB'])
  expect(highestSemver('0.9.0', '0.10.0')).toBe('0.10.0')
  expect(highestSemver('', 'x')).toBe('')
  // Two numbers make no version, so the answer is null and not 0.
  expect(compareSemanticVersions('1.0', '1.0.0')).toBe(null)
  expect(pendingSteps(['web'], 'stable', true).map(({ id }) => id)).toEqual([
    'notes',
    'build-web',
    'publish-web',
    'stable-metadata',
  ])
})

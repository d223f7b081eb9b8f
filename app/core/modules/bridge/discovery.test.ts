// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import type { RouteRecord } from '../../ui/feature'
import type { ModuleManifest } from '../module-loader/manifest'
import { type DiscoveredModule, discoverInstalledModules } from './discovery'
import { createInstalledModulesSettings } from './enabled-modules'
import { startModules } from './start-modules'

/**
 * What importing each folder's manifest yields. The string in text fails although it contains the
 * tag, because a list is required. In empty, the null default falls back to the module object
 * itself, which names no hosts. The name of odd is an object and no text, so its id stands in.
 */
const manifests: Record<string, unknown> = {
  quiz: { default: { name: 'Quiz', runtimeCompatibility: ['marwen'] } },
  plain: { name: 'Without a default export', runtimeCompatibility: ['lab', 'marwen'] },
  text: { default: { runtimeCompatibility: 'marwen' } },
  foreign: { default: { runtimeCompatibility: ['ianseo', 'lab'] } },
  toss: { default: { name: 'Somebody else’s', runtimeCompatibility: ['marwen'] } },
  broken: new SyntaxError('Unexpected token'),
  empty: { default: null },
  odd: { default: { name: { en: 'Odd' }, version: 2, runtimeCompatibility: ['marwen'] } },
  trap: {
    // Throws when default is read, thus after the import has succeeded: that read must lie within
    // the same try as the import.
    get default() {
      throw new Error('Not initialized')
    },
  },
}
/**
 * Shares its id with the folder toss above, which must give way to it; the name Toss in the result
 * tells the two apart.
 */
const own = {
  id: 'toss',
  comesAlong: true,
  manifest: { name: 'Toss', runtimeCompatibility: ['marwen'] } as ModuleManifest,
} as DiscoveredModule

const folderOf = (id: string) => ({ id, manifestPath: `./modules/${id}/module.manifest.js` })
const discovery = {
  runtime: 'web' as const,
  own: [own],
  apiClient: { get: vi.fn() },
  async importManifest(path: string) {
    const manifest = manifests[path.split('/')[2]!]
    // Never settles, so the limit of five seconds in inTime is what ends it.
    if (path.includes('silent')) await new Promise(() => {})
    if (manifest instanceof Error) throw manifest
    return manifest
  },
}

beforeEach(() => {
  vi.useFakeTimers()
  discovery.apiClient.get.mockResolvedValue({ ok: true, data: [...Object.keys(manifests), 'silent'].map(folderOf) })
})

test('finds what is made for this system, whatever else lies there', async () => {
  const listed = await discoverInstalledModules(discovery)
  // The reads began with the listing, so their timers are already set. Unless the fake clock moves
  // past 5000 ms, Promise.all below waits forever for silent.
  await vi.advanceTimersByTimeAsync(6000)
  const found = (await Promise.all(listed.map((module) => module.found))).filter((module) => module !== undefined)
  expect(found.map(({ id, manifest }) => [id, manifest.name])).toEqual([
    ['odd', 'odd'],
    ['plain', 'Without a default export'],
    ['quiz', 'Quiz'],
    ['toss', 'Toss'],
  ])
})

test('has what comes along even where nobody can list the others', async () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  discovery.apiClient.get.mockRejectedValue(new TypeError('Failed to fetch'))
  const listed = await discoverInstalledModules(discovery)
  expect(await Promise.all(listed.map(({ found }) => found))).toEqual([own])
  expect(error).toHaveBeenCalledWith('[modules] discovery failed', expect.any(TypeError))
})

const NOBODY_KNOWS = new Error('HTTP 500')

// gone is chosen but has no folder, so it adds nothing. The damaged text is no JSON and reads as
// an empty list, unlike a missing entry, which gives null and lets all join. When reading fails,
// toss alone joins, the one that comes along.
test.each([
  ['nobody has chosen', {}, ['odd', 'plain', 'quiz', 'toss']],
  ['some are chosen', { enabledIds: '["quiz","gone"]' }, ['quiz']],
  ['none is chosen', { enabledIds: '[]' }, []],
  ['the choice is damaged', { enabledIds: 'quiz' }, []],
  ['the choice cannot be read', NOBODY_KNOWS, ['toss']],
])('where %s, these join the menu, and a silent one holds up nobody', async (_, stored, ids) => {
  const getAllSettings = async () => {
    if (stored === NOBODY_KNOWS) throw stored
    return stored as Record<string, string>
  }
  const settings = createInstalledModulesSettings({
    repositoryFactory: { settingsOf: () => ({ getAllSettings }) as never },
  })
  let shown: RouteRecord[] = []
  const joining = await startModules({
    find: () => discoverInstalledModules(discovery),
    settings,
    screenOf: ({ id }) => ({ id }) as RouteRecord,
    show: (screens) => {
      shown = screens
    },
  })
  // Waits for these two and not for silent, whose manifest stays pending because the clock stands
  // still here.
  await joining.get('quiz')
  await joining.get('plain')
  expect(shown.map(({ id }) => id)).toEqual(ids)
  expect(joining.has('silent')).toBe(true)
})

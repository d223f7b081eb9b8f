// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { ownModules } from '../../../modules'
import { isOffered } from '../bridge/discovery'
import { createModuleRegistry, loadModule } from './loader'
import { assertRepositoryMethod, type ModuleManifest, validateModuleManifest } from './manifest'

/**
 * Has the required fields and no others, so each case below can spoil a single one.
 */
const manifest: ModuleManifest = {
  sdkVersion: '1.0.0',
  id: 'quiz',
  name: 'Quiz',
  version: '0.1.0',
  runtimeCompatibility: ['marwen'],
}

// No manifest at all counts as one without fields. An empty id is told as missing only, not as
// badly written too, and an empty list of hosts still is a list.
test.each([
  [
    undefined,
    ['sdkVersion', 'id', 'name', 'version', 'runtimeCompatibility'].map((name) => `Missing manifest field: ${name}`),
  ],
  [{ ...manifest, id: '' }, ['Missing manifest field: id']],
  [{ ...manifest, id: 'My_quiz' }, ['Manifest id must be kebab-case lowercase.']],
  [{ ...manifest, runtimeCompatibility: 'marwen' }, ['runtimeCompatibility must be an array.']],
  [{ ...manifest, runtimeCompatibility: [] }, []],
])('tells what is wrong with the manifest %j', (given, errors) => {
  expect(validateModuleManifest(given)).toEqual({ ok: !errors.length, errors })
})

test('the modules that come along keep to the contract, and each is loaded once', async () => {
  const registry = createModuleRegistry()
  const app = { runtime: { type: 'marwen' } }
  for (const { manifest, load } of ownModules.filter((module) => isOffered(module))) {
    const { mountModule } = await load(manifest.entry!)
    expect(mountModule).toBeTypeOf('function')
    // Of the module's own code only the export is checked. The function mounted here merely
    // answers with the id, since this app has nothing but a runtime.
    await loadModule({ manifest, mountModule: async () => ({ vm: manifest.id }), app, registry })
    expect(registry.get(manifest.id)).toMatchObject({ mountedModule: { vm: manifest.id } })
  }
  // Expects as many linked sheets in all as there are modules in the registry.
  expect(document.head.querySelectorAll('link')).toHaveLength(registry.list().length)

  // This id is registered already, and the mount answers nothing, which is allowed: the refusal
  // comes from the registry.
  const again = { manifest: registry.list()[0]!.manifest, mountModule: () => undefined, app, registry }
  await expect(loadModule(again)).rejects.toThrow('Module already registered: ')
  // This and the next one are refused before anything is linked or mounted.
  const foreign = { ...manifest, runtimeCompatibility: ['lab'] }
  await expect(loadModule({ ...again, manifest: foreign })).rejects.toThrow('not compatible with runtime marwen')
  await expect(loadModule({ ...again, manifest: { ...manifest, id: '' } })).rejects.toThrow('Invalid module manifest')
  expect(() => assertRepositoryMethod({}, 'list')).toThrow('Repository is missing required method: list')
})

// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import type { DiscoveredModule } from '../../../core/modules/bridge/discovery'
import type { ModuleServices } from '../../../core/modules/bridge/module-bridge'
import { buildModuleFeature } from '../../../core/modules/bridge/module-feature'
import { validateModuleManifest } from '../../../core/modules/module-loader/manifest'
import type { ScreenContext } from '../../../core/ui/feature'
import type { ServiceLocator } from '../../../core/ui/services'
import { searchSections, wikiSections } from './sections'

const idsOf = (query: string) => searchSections(query).map(({ id }) => id)

test('finds sections by their text and their samples', () => {
  // A query of nothing but spaces filters nothing out.
  expect(searchSections(' ')).toEqual(wikiSections)
  // Neither case nor the spaces around a query matter.
  expect(idsOf(' CREATENOTESVIEWMODEL ')).toEqual(['mvvm'])
  expect(idsOf('release checklist')).toEqual(['checklists'])
  expect(idsOf('xylophone')).toEqual([])
})

// Takes the wiki's sample through the module builder, from its manifest to a saved note, so a
// change in what modules must provide shows up here if the sample no longer fits.
test('the sample module runs as it stands', async () => {
  // Gives loaders by path; a file is imported only when its loader is called.
  const files = import.meta.glob<Record<string, unknown>>('../samples/notes/**/*.js')
  // Turns './module.manifest' into the glob's key '../samples/notes/module.manifest.js'. A path
  // without a file has no loader, and calling it throws.
  const load = (path: string) => files[path.replace('./', '../samples/notes/').concat('.js')]!()
  const { default: manifest } = await load('./module.manifest')
  expect(validateModuleManifest(manifest).errors).toEqual([])

  // Serves as the settings: reading returns this object and saving writes into it, so the last
  // line can look up the saved note.
  const stored: Record<string, string> = { note: 'Bring the keys' }
  const notices = { success: vi.fn(), error: vi.fn() }
  const services = {
    i18n: { getLocale: () => 'en', t: (key: string) => key, registerNamespace() {} },
    toastService: notices,
    featureAccessService: { canAsk: () => false, canAccessFeature: () => true },
    sessionService: { load: async () => ({ selectedTournamentId: 1 }) },
    resultsService: { list: async () => [{ EnId: 1, EnFirstName: '<b>Durand</b>' }] },
    repositoryFactory: {
      settingsOf: () => ({
        getAllSettings: async () => stored,
        setSetting: async (key: string, value: string) => void Object.assign(stored, { [key]: value }),
      }),
    },
  } as unknown as ModuleServices
  const module = { id: 'notes', manifest, load, loadStyles() {} } as unknown as DiscoveredModule
  const screen = await buildModuleFeature(module, services).load()
  const vm = await screen.createViewModel({} as ServiceLocator)
  const content = document.createElement('main')
  content.innerHTML = String(screen.render(vm, {} as ScreenContext))
  // Binding comes after the markup is in place, as the form and its field must exist by then.
  screen.bind!(content, vm)

  const field = content.querySelector('input')!
  // The note is read asynchronously, so the field may still be empty right after binding.
  await vi.waitFor(() => expect(field.value).toBe('Bring the keys'))
  // That the tags appear in textContent proves they were escaped and not parsed as markup.
  expect(content.querySelector('p')!.textContent).toBe('<b>Durand</b>')
  field.value = 'Bring the clock'
  // Being cancelable, the event lets a handler's preventDefault take effect.
  content.querySelector('form')!.dispatchEvent(new Event('submit', { cancelable: true }))
  // Saving is asynchronous too, so the stored note is compared only after the success notice.
  await vi.waitFor(() => expect(notices.success).toHaveBeenCalled())
  expect(stored.note).toBe('Bring the clock')
})

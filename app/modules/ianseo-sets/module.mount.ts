/*
 * Loads the module's texts, then creates its view model and waits until it is ready.
 */
import type { ModuleBridgeContext } from '../../core/modules/bridge/module-bridge'
import { createIanseoSetsViewModel } from './application/ianseo-sets.vm'

const texts = import.meta.glob<Record<string, string>>('./i18n/*.json', { import: 'default' })

/** Makes the module ready for a visit of its screen. */
export async function mountModule(app: ModuleBridgeContext) {
  await app.i18n.addNamespace('ianseoSets', texts)
  const vm = createIanseoSetsViewModel(app)
  // A hash ending in `?tab=export` opens that tab; without a query, `undefined` gives empty
  // parameters.
  const isExport = new URLSearchParams(location.hash.split('?')[1]).get('tab') === 'export'
  await Promise.all([vm.init(), isExport && vm.setTab('export')])
  return { vm }
}

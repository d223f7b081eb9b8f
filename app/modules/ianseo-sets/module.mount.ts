import type { ModuleBridgeContext } from '../../core/modules/bridge/module-bridge'
import { createIanseoSetsViewModel } from './application/ianseo-sets.vm'
import en from './i18n/en.json'
import fr from './i18n/fr.json'

/** Makes the module ready for a visit of its screen. */
export async function mountModule(app: ModuleBridgeContext) {
  app.i18n.registerNamespace('ianseoSets', { en, fr })
  const vm = createIanseoSetsViewModel(app)
  const isExport = new URLSearchParams(location.hash.split('?')[1]).get('tab') === 'export'
  await Promise.all([vm.init(), isExport && vm.setTab('export')])
  return { vm }
}

import type { ModuleBridgeContext } from '../../core/modules/bridge/module-bridge'
import { viewModelId } from '../../core/modules/module-kit'
import { createTossStore } from './application/toss.store'
import { createTossViewModel } from './application/toss.vm'
import en from './i18n/en.json'
import fr from './i18n/fr.json'
import routes from './module.routes'

/** Makes the module ready for a visit of its screen. */
export async function mountModule(app: ModuleBridgeContext) {
  app.i18n.registerNamespace('toss', { en, fr })
  for (const route of routes) app.routes.register(route)
  app.menu.register({ id: 'toss', label: app.t('toss.navigation.title', 'Draw and toss'), route: '/toss' })
  const vm = createTossViewModel({ app, store: createTossStore({ storage: app.runtime.storage }) })
  app.services.register(viewModelId('toss'), vm)
  return { vm }
}

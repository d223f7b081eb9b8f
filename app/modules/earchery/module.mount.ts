import type { ModuleBridgeContext } from '../../core/modules/bridge/module-bridge'
import { enter } from '../../core/modules/module-kit'
import { createEArcheryStore } from './application/earchery.store'
import { createEArcheryViewModel } from './application/earchery.vm'
import en from './i18n/en.json'
import fr from './i18n/fr.json'
import routes from './module.routes'

/** Makes the module ready for a visit of its screen. */
export const mountModule = (app: ModuleBridgeContext) =>
  enter(app, 'earchery', { texts: { en, fr }, routes }, () =>
    createEArcheryViewModel({ app, store: createEArcheryStore(app.runtime) }),
  )

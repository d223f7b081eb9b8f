import type { ModuleBridgeContext } from '../../core/modules/bridge/module-bridge'
import { enter } from '../../core/modules/module-kit'
import { createPrintsAdapterStore } from './application/prints-adapter.store'
import { createPrintsAdapterViewModel } from './application/prints-adapter.vm'
import en from './i18n/en.json'
import fr from './i18n/fr.json'
import routes from './module.routes'

/** Makes the module ready for a visit of its screen. */
export const mountModule = (app: ModuleBridgeContext) =>
  enter(app, 'prints-adapter', { namespace: 'printsAdapter', texts: { en, fr }, routes }, () =>
    createPrintsAdapterViewModel({ app, store: createPrintsAdapterStore() }),
  )

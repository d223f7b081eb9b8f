/*
 * Makes the view model from a fresh store and the app, inside a function that `enter` receives
 * along with texts and routes.
 */
import type { ModuleBridgeContext } from '../../core/modules/bridge/module-bridge'
import { enter } from '../../core/modules/module-kit'
import { createPrintsAdapterStore } from './application/prints-adapter.store'
import { createPrintsAdapterViewModel } from './application/prints-adapter.vm'
import routes from './module.routes'

/**
 * Without the eager option the glob gives loaders, so no text is read yet.
 */
const texts = import.meta.glob<Record<string, string>>('./i18n/*.json', { import: 'default' })

/** Makes the module ready for a visit of its screen. */
export const mountModule = (app: ModuleBridgeContext) =>
  enter(app, 'prints-adapter', { namespace: 'printsAdapter', texts, routes }, () =>
    createPrintsAdapterViewModel({ app, store: createPrintsAdapterStore() }),
  )

import type { ModuleBridgeContext } from '../../core/modules/bridge/module-bridge'
import { enter } from '../../core/modules/module-kit'
import { createTossStore } from './application/toss.store'
import { createTossViewModel } from './application/toss.vm'
import en from './i18n/en.json'
import fr from './i18n/fr.json'
import routes from './module.routes'

/** Makes the module ready for a visit of its screen. */
export const mountModule = (app: ModuleBridgeContext) =>
  enter(app, 'toss', { texts: { en, fr }, routes }, () =>
    createTossViewModel({ app, store: createTossStore(app.runtime) }),
  )

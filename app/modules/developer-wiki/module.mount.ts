import type { ModuleBridgeContext } from '../../core/modules/bridge/module-bridge'
import { createStore, enter } from '../../core/modules/module-kit'
import en from './i18n/en.json'
import fr from './i18n/fr.json'
import routes from './module.routes'

/** Makes the module ready for a visit of its screen. */
export const mountModule = (app: ModuleBridgeContext) =>
  enter(app, 'developer-wiki', { texts: { en, fr }, routes }, () => ({
    store: createStore({ query: '', activeSectionId: '' }),
  }))

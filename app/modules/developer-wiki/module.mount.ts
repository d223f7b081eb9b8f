import type { ModuleBridgeContext } from '../../core/modules/bridge/module-bridge'
import { createStore, enter } from '../../core/modules/module-kit'
import routes from './module.routes'

const texts = import.meta.glob<Record<string, string>>('./i18n/*.json', { import: 'default' })

/** Makes the module ready for a visit of its screen. */
export const mountModule = (app: ModuleBridgeContext) =>
  enter(app, 'developer-wiki', { texts, routes }, () => ({
    store: createStore({ query: '', activeSectionId: '' }),
  }))

/*
 * Makes the rule book's view model when its screen is entered. The store takes the storage for the
 * favourites from app.runtime, and the address of the regulations comes from a global
 * configuration that may lack it.
 */
import type { ModuleBridgeContext } from '../../core/modules/bridge/module-bridge'
import { enter } from '../../core/modules/module-kit'
import { createRulebookStore } from './application/rulebook.store'
import { createRulebookViewModel } from './application/rulebook.vm'
import routes from './module.routes'

const texts = import.meta.glob<Record<string, string>>('./i18n/*.json', { import: 'default' })

/** Makes the module ready for a visit of its screen. */
export const mountModule = (app: ModuleBridgeContext) =>
  enter(app, 'rulebook', { texts, routes }, () =>
    createRulebookViewModel({ store: createRulebookStore(app.runtime), pdfUrl: window.MARWEN_CONFIG?.rulebookUrl }),
  )

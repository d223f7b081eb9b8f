import type { ModuleBridgeContext } from '../../core/modules/bridge/module-bridge'
import { enter } from '../../core/modules/module-kit'
import { createRulebookStore } from './application/rulebook.store'
import { createRulebookViewModel } from './application/rulebook.vm'
import en from './i18n/en.json'
import fr from './i18n/fr.json'
import routes from './module.routes'

/** Makes the module ready for a visit of its screen. */
export const mountModule = (app: ModuleBridgeContext) =>
  enter(app, 'rulebook', { texts: { en, fr }, routes }, () =>
    createRulebookViewModel({ store: createRulebookStore(app.runtime), pdfUrl: window.MARWEN_CONFIG?.rulebookUrl }),
  )

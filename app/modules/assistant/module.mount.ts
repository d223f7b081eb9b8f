/*
 * Connects the module to the app by handing enter its texts, its routes and a function that makes
 * the view model.
 */
import type { ModuleBridgeContext } from '../../core/modules/bridge/module-bridge'
import { enter } from '../../core/modules/module-kit'
import { createAssistantStore } from './application/assistant.store'
import { createAssistantViewModel } from './application/assistant.vm'
import { findCompetition } from './application/competition'
import routes from './module.routes'

/**
 * Gives a loader for each JSON file, which is read only when its loader is called.
 */
const texts = import.meta.glob<Record<string, string>>('./i18n/*.json', { import: 'default' })

/** Makes the module ready for a visit of its screen. */
export const mountModule = (app: ModuleBridgeContext) =>
  enter(app, 'assistant', { texts, routes }, async () => {
    const { storage } = app.runtime
    // Must be known before the store is made, as its storage keys carry the id.
    const competition = await findCompetition(app)
    return createAssistantViewModel({ app, store: createAssistantStore({ storage, competition }) })
  })

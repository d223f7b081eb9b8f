/*
 * Enters the achievements module with its texts and routes, and supplies a function that builds a
 * store on the runtime of the app and the view model around it.
 */
import type { ModuleBridgeContext } from '../../core/modules/bridge/module-bridge'
import { enter } from '../../core/modules/module-kit'
import { createAchievementsStore } from './application/achievements.store'
import { createAchievementsViewModel } from './application/achievements.vm'
import routes from './module.routes'

/**
 * Each file is loaded only when its function is called.
 */
const texts = import.meta.glob<Record<string, string>>('./i18n/*.json', { import: 'default' })

/** Makes the module ready for a visit of its screen. */
export const mountModule = (app: ModuleBridgeContext) =>
  enter(app, 'achievements', { texts, routes }, () =>
    createAchievementsViewModel({ app, store: createAchievementsStore(app.runtime) }),
  )

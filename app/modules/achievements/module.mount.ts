import type { ModuleBridgeContext } from '../../core/modules/bridge/module-bridge'
import { enter } from '../../core/modules/module-kit'
import { createAchievementsStore } from './application/achievements.store'
import { createAchievementsViewModel } from './application/achievements.vm'
import en from './i18n/en.json'
import fr from './i18n/fr.json'
import routes from './module.routes'

/** Makes the module ready for a visit of its screen. */
export const mountModule = (app: ModuleBridgeContext) =>
  enter(app, 'achievements', { texts: { en, fr }, routes }, () =>
    createAchievementsViewModel({ app, store: createAchievementsStore(app.runtime) }),
  )

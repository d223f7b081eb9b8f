/*
 * Prepares a visit of the game: `enter` gets the texts and routes, and a function that builds a
 * view model around a new store. The storage for the best score comes from `app.runtime`.
 */
import type { ModuleBridgeContext } from '../../core/modules/bridge/module-bridge'
import { enter } from '../../core/modules/module-kit'
import { createEArcheryStore } from './application/earchery.store'
import { createEArcheryViewModel } from './application/earchery.vm'
import routes from './module.routes'

/**
 * Each entry is a function that loads its language file when called.
 */
const texts = import.meta.glob<Record<string, string>>('./i18n/*.json', { import: 'default' })

/** Makes the module ready for a visit of its screen. */
export const mountModule = (app: ModuleBridgeContext) =>
  enter(app, 'earchery', { texts, routes }, () =>
    createEArcheryViewModel({ app, store: createEArcheryStore(app.runtime) }),
  )

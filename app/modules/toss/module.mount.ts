/*
 * Enters the toss module with its texts, its routes and a function that builds the view model on a
 * store from the app's runtime.
 */
import type { ModuleBridgeContext } from '../../core/modules/bridge/module-bridge'
import { enter } from '../../core/modules/module-kit'
import { createTossStore } from './application/toss.store'
import { createTossViewModel } from './application/toss.vm'
import routes from './module.routes'

/**
 * Without eager, the glob gives a loading function for each file, not the texts themselves.
 */
const texts = import.meta.glob<Record<string, string>>('./i18n/*.json', { import: 'default' })

/** Makes the module ready for a visit of its screen. */
export const mountModule = (app: ModuleBridgeContext) =>
  enter(app, 'toss', { texts, routes }, () => createTossViewModel({ app, store: createTossStore(app.runtime) }))

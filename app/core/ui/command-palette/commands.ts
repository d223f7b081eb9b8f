/*
 * Turns the routes and a table of actions into commands for the palette. `offeredRoutes` first
 * sifts the routes by access and by conditions such as the runtime, and both kinds of command are
 * built from what it leaves. Nothing is ranked or cut here.
 */
import type { Runtime } from '../../config'
import type { Translator } from '../../i18n/i18n'
import type { RouteRecord } from '../feature'
import { navConditionsOf } from '../nav-conditions'
import { offeredRoutes } from '../offered-routes'
import type { Services } from '../services'
import { COMMAND_ACTIONS } from './actions'
import type { Command } from './search'

export interface CommandSources {
  routes: readonly RouteRecord[]
  i18n: Translator
  featureAccessService: Pick<Services['featureAccessService'], 'canAccessFeature' | 'canAsk'>
  runtime: Runtime
  authService: Pick<Services['authService'], 'getState' | 'canPerformActionOn'>
  sessionService: Pick<Services['sessionService'], 'getState'>
}

/** Everything that this user can open here and now: the screens of the menu, and what they do. */
export function listCommands({ routes, i18n: { t }, featureAccessService, runtime, ...services }: CommandSources) {
  const conditions = { runtime, ...navConditionsOf(services) }
  const offered = offeredRoutes(routes, featureAccessService, conditions)

  const screens = offered
    .filter(({ visibleInNav }) => visibleInNav)
    .map(({ id, path, navLabel, navLabelFallback, iconName }): Command => {
      const label = t(navLabel, navLabelFallback)
      const description = t('commandPalette.openFeature', { feature: label }, 'Open the screen “{feature}”')
      return { type: 'route', label, description, path, keywords: `${id} ${path}`, iconName }
    })

  const actions = COMMAND_ACTIONS.flatMap(({ name, path, screen, operation, keywords }): Command[] => {
    // Sought among all offered routes, not just those of the menu, so a screen with `visibleInNav`
    // false can still have its action. Where the screen is not offered, its action is dropped too.
    const route = offered.find(({ id }) => id === screen)
    if (!route || (operation && !featureAccessService.canAsk(operation))) return []
    return [
      {
        type: 'action',
        label: t(`commandPalette.actions.${name}`),
        description: t(`commandPalette.actions.${name}Description`),
        path,
        keywords: `${screen} ${name} ${keywords}`,
        iconName: route.iconName,
      },
    ]
  })
  return [...screens, ...actions]
}

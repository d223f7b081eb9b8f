/*
 * Starts the installed modules and keeps their screens at the tail of the shared `routes` array.
 * `startModules` drives the work through four callbacks: it finds modules, reads their settings,
 * turns each module into a route and shows the result. The locator must already hold
 * `creationService`, since it is fetched at once.
 */
import { discoverInstalledModules } from '../../core/modules/bridge/discovery'
import { createInstalledModulesSettings } from '../../core/modules/bridge/enabled-modules'
import { buildModuleFeature } from '../../core/modules/bridge/module-feature'
import { startModules } from '../../core/modules/bridge/start-modules'
import { sendPageEvent } from '../../core/page-events'
import type { RouteRecord } from '../../core/ui/feature'
import type { ServiceLocator } from '../../core/ui/services'
import { ownModules } from '../../modules'
import { createRouteRegistry } from './route-registry'
import type { createServices } from './services'

/** Adds the screens of modules behind all others, which router, menu and palette find there. */
export function joinModules(
  services: ReturnType<typeof createServices>,
  locator: ServiceLocator,
  routes: RouteRecord[],
) {
  const { repositoryFactory } = services
  const moduleServices = {
    ...services,
    resultsService: repositoryFactory.create('results'),
    creationService: locator.get('creationService'),
  }
  // Taken before any module joins, so it marks where the built-in screens end.
  const builtIn = routes.length
  return startModules({
    find: () => discoverInstalledModules({ ...services, own: ownModules }),
    settings: createInstalledModulesSettings(services),
    screenOf: (module) => createRouteRegistry([buildModuleFeature(module, moduleServices)])[0]!,
    show(screens) {
      // Replaces the whole tail in place, because others hold this same array. With 12 built-in
      // routes and 3 module screens, showing 2 removes entries 12 to 14 and leaves 14 routes.
      routes.splice(builtIn, routes.length, ...screens)
      sendPageEvent('marwen:shell-meta-changed')
    },
  })
}

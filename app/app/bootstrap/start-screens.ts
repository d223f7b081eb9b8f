import { createCommandPalette } from '../../core/ui/command-palette/command-palette'
import type { RouteRecord } from '../../core/ui/feature'
import { initLockToggles } from '../../core/ui/lock/lock-toggle'
import type { ServiceLocator } from '../../core/ui/services'
// Opened while the network is away, when nothing more can be loaded.
import '../../core/ui/unsaved/unsaved-list'
import { createScreenServices } from './screen-services'
import type { createServices } from './services'

/** Starts what the first screens do without. */
export function startScreens(
  services: ReturnType<typeof createServices>,
  locator: ServiceLocator,
  routes: readonly RouteRecord[],
) {
  locator.registerAll(createScreenServices(services))
  initLockToggles(services)
  const commandPalette = createCommandPalette({ routes, router: locator.get('router'), ...services })
  locator.register('commandPalette', commandPalette).mount()
}

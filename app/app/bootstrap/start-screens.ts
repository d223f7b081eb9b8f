/*
 * Brings up everything around the first screens: the remaining services, updates, locks, the
 * command palette and the modules. Modules join only when the gate for '/modules' is open, either
 * at once or after a later sign-in. The returned `awaitRoute` lets a caller wait for a module's
 * screen that has not joined yet.
 */
import { once } from '../../core/once'
import { onPageEvent } from '../../core/page-events'
import { tellRestored } from '../../core/ui/backups/tell-restored'
import { createCommandPalette } from '../../core/ui/command-palette/command-palette'
import type { RouteRecord } from '../../core/ui/feature'
import { initLockToggles } from '../../core/ui/lock/lock-toggle'
import type { ServiceLocator } from '../../core/ui/services'
// Opened while the network is away, when nothing more can be loaded.
import '../../core/ui/unsaved/unsaved-list'
import { followUpdates } from './follow-updates'
import { joinModules } from './join-modules'
import { createScreenServices } from './screen-services'
import { keepLanguage } from './service-worker'
import type { createServices } from './services'

/** Starts what the first screens do without. */
export function startScreens(
  services: ReturnType<typeof createServices>,
  locator: ServiceLocator,
  routes: RouteRecord[],
) {
  // Must come first: `updateService` below and `creationService` in `joinModules` are fetched from
  // the locator.
  locator.registerAll(createScreenServices(services))
  keepLanguage(services)
  followUpdates({ ...services, updateService: locator.get('updateService') })
  initLockToggles(services)
  tellRestored(services)
  // Gets the very array that `joinModules` later changes in place.
  const commandPalette = createCommandPalette({ routes, router: locator.get('router'), ...services })
  locator.register('commandPalette', commandPalette).mount()

  // Each change of sign-in and each awaited module route calls this, but the modules may start
  // just once.
  const join = once(() => joinModules(services, locator, routes))
  function joinOnceSignedIn() {
    if (!services.authService.requiresGate('/modules')) join()
  }
  joinOnceSignedIn()
  onPageEvent('marwen:auth-changed', joinOnceSignedIn)

  return {
    /** The screens of modules join all others late. */
    async awaitRoute(path: string) {
      // '/modules/abc/settings' gives 'abc'; '/archers' gives no id, and the wait ends at once.
      const [, id] = /^\/modules\/([^/]+)/.exec(path) ?? []
      if (id) await (await join()).get(id)
    },
  }
}

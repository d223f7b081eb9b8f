import type { ServiceLocator } from '../../core/ui/services'
import type { createServices } from './services'

/** Gets what the first screens do without, once for all others. What failed is tried again when it is next needed. */
export function createRestLoader(services: ReturnType<typeof createServices>, locator: ServiceLocator) {
  let rest: Promise<void> | undefined

  async function load() {
    const [{ createScreenServices }] = await Promise.all([import('./screen-services'), services.i18n.loadAll()])
    locator.registerAll(createScreenServices(services))
  }

  return () => {
    rest ??= load().catch((error) => {
      rest = undefined
      throw error
    })
    return rest
  }
}

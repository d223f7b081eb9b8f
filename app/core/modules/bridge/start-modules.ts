import type { RouteRecord } from '../../ui/feature'
import type { DiscoveredModule, ListedModule } from './discovery'
import type { InstalledModulesSettings } from './enabled-modules'

interface Start {
  find(): Promise<ListedModule[]>
  settings: Pick<InstalledModulesSettings, 'getEnabledIds'>
  screenOf(module: DiscoveredModule): RouteRecord
  /** Shows these screens in the menu, in place of those that it was given before. */
  show(screens: RouteRecord[]): void
}

/**
 * Lets the chosen modules join a page that is open already: each when it has answered, since one that never does must
 * not hold up the others. Completes with their ids, each with the moment from which it is known whether it has joined.
 */
export async function startModules({ find, settings, screenOf, show }: Start): Promise<Map<string, Promise<void>>> {
  const [modules, enabled] = await Promise.all([find(), settings.getEnabledIds().catch(() => undefined)])
  /** Where nobody can tell which ones were chosen, those that come along count. */
  const isChosen = ({ id, comesAlong }: DiscoveredModule) =>
    enabled === undefined ? comesAlong : (enabled?.includes(id) ?? true)

  const screens: (RouteRecord | undefined)[] = modules.map(() => undefined)
  async function join(place: number) {
    const module = await modules[place]!.found
    if (!module || !isChosen(module)) return
    screens[place] = screenOf(module)
    show(screens.filter((screen) => screen !== undefined))
  }
  return new Map(modules.map(({ id }, place) => [id, join(place)]))
}

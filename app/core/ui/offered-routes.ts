import type { Runtime } from '../config'
import type { NavConditions, RouteRecord } from './feature'
import type { Services } from './services'

/** The screens that this edition has and this user may open. */
export const offeredRoutes = (
  routes: readonly RouteRecord[],
  { canAccessFeature }: Pick<Services['featureAccessService'], 'canAccessFeature'>,
  conditions: NavConditions & { runtime: Runtime },
) =>
  routes
    .filter(({ runtimeCompatibility }) => runtimeCompatibility.includes(conditions.runtime))
    .filter(({ requiredFeature }) => !requiredFeature || canAccessFeature(requiredFeature))
    .filter(({ visibleWhen }) => visibleWhen?.(conditions) ?? true)

import type { Runtime } from '../config'
import type { NavConditions, RouteRecord } from './feature'
import type { Services } from './services'

type Access = Pick<Services['featureAccessService'], 'canAccessFeature'>

/** The first key that a screen takes and this user does not have. */
export const missingFeature = (
  { requiredFeature, alsoReads = [] }: Pick<RouteRecord, 'requiredFeature' | 'alsoReads'>,
  { canAccessFeature }: Access,
) => [requiredFeature ?? [], alsoReads].flat().find((feature) => !canAccessFeature(feature))

/** The screens that this edition has and this user may open. */
export const offeredRoutes = (
  routes: readonly RouteRecord[],
  access: Access,
  conditions: NavConditions & { runtime: Runtime },
) =>
  routes
    .filter(({ runtimeCompatibility }) => runtimeCompatibility.includes(conditions.runtime))
    .filter((route) => !missingFeature(route, access))
    .filter(({ visibleWhen }) => visibleWhen?.(conditions) ?? true)

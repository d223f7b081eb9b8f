import type { FeatureDescriptor, RouteRecord } from '../../core/ui/feature'

const DEFAULTS = {
  aliases: [],
  navLabelFallback: '',
  navSection: 'primary',
  navGroup: '',
  iconName: '',
  requiredFeature: null,
  requiresTournament: false,
  runtimeCompatibility: ['web', 'desktop'],
  visibleInNav: true,
} satisfies Partial<RouteRecord>

/** Where people arrive. All other screens need more than their own code. */
const FIRST_SCREENS = ['dashboard', 'login']

/** Fills in what the screens leave open, in the order given. `loadRest` gets what the first screens do without. */
export const createRouteRegistry = (
  features: readonly FeatureDescriptor[],
  loadRest: () => Promise<unknown> = async () => {},
): RouteRecord[] =>
  features.map((feature) => ({
    ...DEFAULTS,
    ...feature,
    navOrder: feature.navOrder || 999,
    load: FIRST_SCREENS.includes(feature.id)
      ? feature.load
      : async () => {
          const [featureModule] = await Promise.all([feature.load(), loadRest()])
          return featureModule
        },
  }))

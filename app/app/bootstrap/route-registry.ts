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

/** Fills in what the screens leave open, in the order given. */
export const createRouteRegistry = (features: readonly FeatureDescriptor[]): RouteRecord[] =>
  features.map((feature) => ({ ...DEFAULTS, ...feature, navOrder: feature.navOrder || 999 }))

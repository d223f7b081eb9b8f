import type { FeatureDescriptor } from '../../core/ui/feature'

/** The licensed archers of a federation, from whom competitions take theirs. */
export const archersFeature: FeatureDescriptor = {
  id: 'archers',
  path: '/archers',
  navLabel: 'nav.archers',
  navLabelFallback: 'Archers',
  navSection: 'primary',
  navGroup: 'prepare',
  navOrder: 20,
  iconName: 'archers',
  requiredFeature: 'archers',
  runtimeCompatibility: ['web', 'desktop'],
  load: () => import('./archers.view'),
}

/*
 * Describes the round-robin screen to the app: it needs a tournament, and its view is imported
 * only when load is called.
 */
import type { FeatureDescriptor } from '../../core/ui/feature'

export const roundRobinFeature: FeatureDescriptor = {
  id: 'round-robin',
  path: '/round-robin',
  navLabel: 'nav.roundRobin',
  navLabelFallback: 'Round Robin',
  navSection: 'primary',
  navGroup: 'more',
  navOrder: 71,
  iconName: 'round-robin',
  requiredFeature: 'round-robin',
  requiresTournament: true,
  load: () => import('./round-robin.view'),
}

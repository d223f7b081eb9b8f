import type { FeatureDescriptor } from '../../core/ui/feature'

/** Where the scores of the qualification are typed and watched. */
export const resultsFeature: FeatureDescriptor = {
  id: 'results',
  path: '/results',
  navLabel: 'nav.results',
  navLabelFallback: 'Results',
  navSection: 'primary',
  navGroup: 'day',
  navOrder: 60,
  iconName: 'results',
  requiredFeature: 'results',
  requiresTournament: true,
  load: () => import('./results.view'),
}

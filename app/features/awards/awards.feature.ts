/*
 * Describes the ceremonies page for the application: its path, navigation entry and requirements,
 * with the view loaded on demand.
 */
import type { FeatureDescriptor } from '../../core/ui/feature'

export const awardsFeature: FeatureDescriptor = {
  id: 'awards',
  path: '/awards',
  navLabel: 'nav.awards',
  navLabelFallback: 'Ceremonies',
  navSection: 'primary',
  navGroup: 'day',
  navOrder: 63,
  iconName: 'awards',
  requiredFeature: 'results',
  requiresTournament: true,
  load: () => import('./awards.view'),
}

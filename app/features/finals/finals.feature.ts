/*
 * Puts the finals screen at /finals in the primary navigation, tournament required, and imports
 * its view on demand.
 */
import type { FeatureDescriptor } from '../../core/ui/feature'

export const finalsFeature: FeatureDescriptor = {
  id: 'finals',
  path: '/finals',
  navLabel: 'nav.finals',
  navLabelFallback: 'Finals',
  navSection: 'primary',
  navGroup: 'day',
  navOrder: 70,
  iconName: 'finals',
  requiredFeature: 'finals',
  requiresTournament: true,
  load: () => import('./finals.view'),
}

/*
 * Describes the league page for navigation and routing, and imports its view when load is called.
 */
import type { FeatureDescriptor } from '../../core/ui/feature'

export const leagueFeature: FeatureDescriptor = {
  id: 'league',
  path: '/league',
  navLabel: 'nav.league',
  navLabelFallback: 'League',
  navSection: 'primary',
  navGroup: 'more',
  navOrder: 75,
  iconName: 'league',
  requiredFeature: 'league',
  load: () => import('./league.view'),
}

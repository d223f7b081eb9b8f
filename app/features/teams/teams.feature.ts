/*
 * Describes the teams screen for navigation and routing; its view is imported when load is called.
 */
import type { FeatureDescriptor } from '../../core/ui/feature'

export const teamsFeature: FeatureDescriptor = {
  id: 'teams',
  path: '/teams',
  navLabel: 'nav.teams',
  navLabelFallback: 'Teams',
  navSection: 'primary',
  navGroup: 'prepare',
  navOrder: 43,
  iconName: 'teams',
  requiredFeature: 'registrations',
  requiresTournament: true,
  load: () => import('./teams.view'),
}

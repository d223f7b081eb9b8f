/*
 * Describes the team screen to the app: its place in the navigation, who sees it, and how its view
 * is loaded.
 */
import type { FeatureDescriptor } from '../../core/ui/feature'

export const teamFeature: FeatureDescriptor = {
  id: 'team',
  path: '/team',
  navLabel: 'nav.team',
  navLabelFallback: 'Team & devices',
  navSection: 'primary',
  navGroup: 'prepare',
  navOrder: 16,
  iconName: 'account',
  requiresTournament: true,
  runtimeCompatibility: ['web'],
  visibleWhen: ({ managesTeam }) => managesTeam,
  load: () => import('./organiser-team.view'),
}

import type { FeatureDescriptor } from '../../../core/ui/feature'

/** Tools for the many who are registered: changes of all at once, checks, and their clubs. */
export const participantsFeature: FeatureDescriptor = {
  id: 'participants',
  path: '/participants',
  navLabel: 'nav.participants',
  navLabelFallback: 'Participant tools',
  navSection: 'primary',
  navGroup: 'prepare',
  navOrder: 45,
  iconName: 'participants',
  requiredFeature: 'registrations',
  requiresTournament: true,
  load: () => import('./participants.view'),
}

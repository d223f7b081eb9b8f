import type { FeatureDescriptor } from '../../core/ui/feature'

/** Where the desk registers archers in the sessions of a competition. */
export const registrationsFeature: FeatureDescriptor = {
  id: 'registrations',
  path: '/registrations',
  navLabel: 'nav.registrations',
  navLabelFallback: 'Registrations',
  navSection: 'primary',
  navGroup: 'prepare',
  navOrder: 40,
  iconName: 'registration',
  requiredFeature: 'registrations',
  requiresTournament: true,
  load: () => import('./registrations.view'),
}

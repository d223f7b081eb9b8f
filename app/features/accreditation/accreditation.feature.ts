import type { FeatureDescriptor } from '../../core/ui/feature'

/** Badges, bibs, their photos, and the gates that they open. */
export const accreditationFeature: FeatureDescriptor = {
  id: 'accreditation',
  path: '/accreditation',
  navLabel: 'nav.accreditation',
  navLabelFallback: 'Accreditation',
  navSection: 'primary',
  navGroup: 'prepare',
  navOrder: 45,
  iconName: 'accreditation',
  requiredFeature: 'registrations',
  requiresTournament: true,
  load: () => import('./accreditation.view'),
}

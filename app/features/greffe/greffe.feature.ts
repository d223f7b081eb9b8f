/*
 * Describes the desk to the app: its route, menu place and conditions, with the view imported on
 * demand.
 */
import type { FeatureDescriptor } from '../../core/ui/feature'

export const greffeFeature: FeatureDescriptor = {
  id: 'greffe',
  path: '/greffe',
  navLabel: 'nav.greffe',
  navSection: 'primary',
  navGroup: 'day',
  navOrder: 55,
  iconName: 'greffe',
  requiredFeature: 'registrations',
  requiresTournament: true,
  load: () => import('./greffe.view'),
}

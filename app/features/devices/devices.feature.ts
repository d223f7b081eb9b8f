/*
 * Describes the devices screen for navigation and needs a tournament; the view is imported only
 * when load is called.
 */
import type { FeatureDescriptor } from '../../core/ui/feature'

export const devicesFeature: FeatureDescriptor = {
  id: 'devices',
  path: '/devices',
  navLabel: 'nav.devices',
  navLabelFallback: 'Devices',
  navSection: 'primary',
  navGroup: 'day',
  navOrder: 65,
  iconName: 'devices',
  requiredFeature: 'devices',
  requiresTournament: true,
  load: () => import('./devices.view'),
}

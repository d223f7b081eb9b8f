/*
 * Declares the settings page with its address and menu entry; its view is imported only when load
 * is called.
 */
import type { FeatureDescriptor } from '../../core/ui/feature'

export const settingsFeature: FeatureDescriptor = {
  id: 'settings',
  path: '/settings',
  navLabel: 'nav.settings',
  navLabelFallback: 'Settings',
  navSection: 'system',
  navOrder: 80,
  iconName: 'settings',
  requiredFeature: 'settings',
  load: () => import('./settings.view'),
}

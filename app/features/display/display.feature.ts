/*
 * Registers the hall display for the navigation and the router; its view is loaded by a dynamic
 * import, on demand rather than at start.
 */
import type { FeatureDescriptor } from '../../core/ui/feature'
import { DISPLAY_PATH } from '../../core/ui/player-address'

export const displayFeature: FeatureDescriptor = {
  id: 'display',
  path: DISPLAY_PATH,
  navLabel: 'nav.display',
  navLabelFallback: 'Hall display',
  navSection: 'primary',
  navGroup: 'day',
  navOrder: 65,
  iconName: 'display',
  requiredFeature: 'results',
  requiresTournament: true,
  load: () => import('./display.view'),
}

/*
 * Registers the live page at /live in the primary navigation; it needs a tournament and loads its
 * view on demand.
 */
import type { FeatureDescriptor } from '../../core/ui/feature'

export const liveFeature: FeatureDescriptor = {
  id: 'live',
  path: '/live',
  navLabel: 'nav.live',
  navLabelFallback: 'Live',
  navSection: 'primary',
  navGroup: 'day',
  navOrder: 72,
  iconName: 'live',
  requiredFeature: 'live',
  requiresTournament: true,
  service: 'liveBaseUrl',
  load: () => import('./live.view'),
}

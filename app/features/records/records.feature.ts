/*
 * Describes the records screen: its address, its place in the menu and what it requires. The view
 * itself is imported on demand.
 */
import type { FeatureDescriptor } from '../../core/ui/feature'

export const recordsFeature: FeatureDescriptor = {
  id: 'records',
  path: '/records',
  navLabel: 'nav.records',
  navLabelFallback: 'Records',
  navSection: 'primary',
  navGroup: 'day',
  navOrder: 65,
  iconName: 'records',
  requiredFeature: 'results',
  alsoReads: ['tournaments'],
  requiresTournament: true,
  load: () => import('./records.view'),
}

import type { FeatureDescriptor } from '../../core/ui/feature'

/** Where the archers of a session get their places on the targets. */
export const fieldFeature: FeatureDescriptor = {
  id: 'field',
  path: '/field',
  navLabel: 'nav.field',
  navLabelFallback: 'Field',
  navSection: 'primary',
  navGroup: 'prepare',
  navOrder: 50,
  iconName: 'field',
  requiredFeature: 'field',
  requiresTournament: true,
  load: () => import('./field.view'),
}

import type { FeatureDescriptor } from '../../core/ui/feature'

/** The rule sets of the federations, and a competition's rules as one of them. */
export const ianseoSetsFeature: FeatureDescriptor = {
  id: 'ianseo-sets',
  path: '/modules/ianseo-sets',
  navLabel: 'nav.ianseoSets',
  navLabelFallback: 'Ianseo rule sets',
  navSection: 'primary',
  navGroup: 'modules',
  navOrder: 500,
  iconName: 'modules',
  requiredFeature: 'tournaments',
  load: () => import('./ianseo-sets.view'),
}

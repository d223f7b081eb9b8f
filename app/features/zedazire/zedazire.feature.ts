import type { FeatureDescriptor } from '../../core/ui/feature'

/** The console of judges and scorers on their phones. */
export const zedazireFeature: FeatureDescriptor = {
  id: 'zedazire',
  path: '/zedazire',
  navLabel: 'nav.zedazire',
  navLabelFallback: 'ZedazIre',
  navSection: 'primary',
  navGroup: 'day',
  navOrder: 68,
  iconName: 'zedazire',
  requiredFeature: 'zedazire',
  requiresTournament: true,
  load: () => import('./zedazire.view'),
}

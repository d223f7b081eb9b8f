import type { FeatureDescriptor } from '../../core/ui/feature'

/** Where a Beursault or a Bouquet is typed by the arrows of each zone. The results screen leads here. */
export const beursaultFeature: FeatureDescriptor = {
  id: 'beursault',
  path: '/beursault',
  navLabel: 'nav.beursault',
  navLabelFallback: 'Beursault entry',
  navSection: 'primary',
  navGroup: 'day',
  navOrder: 61,
  iconName: 'results',
  requiredFeature: 'results',
  requiresTournament: true,
  visibleInNav: false,
  load: () => import('./beursault.view'),
}

import type { FeatureDescriptor } from '../../core/ui/feature'

/** The screen of pools leads here, in competitions of the French first division. */
export const division1Feature: FeatureDescriptor = {
  id: 'ffta-d1',
  path: '/ffta-d1',
  navLabel: 'nav.fftaD1',
  navLabelFallback: 'Division 1 FFTA',
  navSection: 'primary',
  navGroup: 'more',
  navOrder: 71,
  iconName: 'round-robin',
  requiredFeature: 'round-robin',
  requiresTournament: true,
  visibleInNav: false,
  load: () => import('./division-1.view'),
}

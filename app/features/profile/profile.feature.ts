import type { FeatureDescriptor } from '../../core/ui/feature'

/** One's own account, which the foot of the menu leads to. */
export const profileFeature: FeatureDescriptor = {
  id: 'profile',
  path: '/profile',
  navLabel: 'nav.profile',
  navLabelFallback: 'My profile',
  navSection: 'system',
  navOrder: 99,
  iconName: 'account',
  runtimeCompatibility: ['web'],
  visibleInNav: false,
  load: () => import('./profile.view'),
}

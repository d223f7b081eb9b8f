import type { FeatureDescriptor } from '../../core/ui/feature'

/** The accounts of a web installation, and what roles grant there. */
export const accountFeature: FeatureDescriptor = {
  id: 'account',
  path: '/account',
  navLabel: 'nav.userAdmin',
  navLabelFallback: 'Users and rights',
  navSection: 'system',
  navOrder: 79,
  iconName: 'account',
  runtimeCompatibility: ['web'],
  visibleWhen: ({ canManageUsers }) => canManageUsers,
  load: () => import('./account.view'),
}

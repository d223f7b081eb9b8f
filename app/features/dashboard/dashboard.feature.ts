import type { FeatureDescriptor } from '../../core/ui/feature'

/** Where every visit begins, and where addresses lead that name no screen. */
export const dashboardFeature: FeatureDescriptor = {
  id: 'dashboard',
  path: '/dashboard',
  navLabel: 'nav.dashboard',
  navLabelFallback: 'Dashboard',
  navSection: 'primary',
  navOrder: 10,
  iconName: 'dashboard',
  requiredFeature: 'dashboard',
  load: () => import('./dashboard.view'),
}

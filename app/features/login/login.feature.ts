/*
 * Registers the sign-in page at /login, kept out of the navigation and loaded on demand.
 */
import type { FeatureDescriptor } from '../../core/ui/feature'

export const loginFeature: FeatureDescriptor = {
  id: 'login',
  path: '/login',
  navLabel: 'nav.login',
  navLabelFallback: 'Sign in',
  navSection: 'system',
  navOrder: 1,
  visibleInNav: false,
  load: () => import('./login.view'),
}

import type { FeatureDescriptor } from '../../core/ui/feature'

/** From here the makers of Marwen release both editions at once. */
export const releaseFeature: FeatureDescriptor = {
  id: 'release',
  path: '/release',
  navLabel: 'nav.release',
  navLabelFallback: 'Release',
  navSection: 'system',
  navOrder: 90,
  iconName: 'release',
  requiredFeature: 'devtools',
  runtimeCompatibility: ['desktop'],
  devOnly: true,
  load: () => import('./release.view'),
}

import type { FeatureDescriptor } from '../../core/ui/feature'

/** In every build: somebody may need help where Marwen runs. */
export const devtoolsFeature: FeatureDescriptor = {
  id: 'devtools',
  path: '/devtools',
  navLabel: 'nav.devtools',
  navLabelFallback: 'DevTools',
  navSection: 'system',
  navOrder: 100,
  iconName: 'devtools',
  requiredFeature: 'devtools',
  load: () => import('./devtools.view'),
}

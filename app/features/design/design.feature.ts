import type { FeatureDescriptor } from '../../core/ui/feature'

/** The look of the system on one page, for those who build it. */
export const designFeature: FeatureDescriptor = {
  id: 'design',
  path: '/design',
  navLabel: 'nav.design',
  navLabelFallback: 'Design',
  navSection: 'system',
  navOrder: 95,
  iconName: 'design',
  requiredFeature: 'devtools',
  devOnly: true,
  load: () => import('./design.view'),
}

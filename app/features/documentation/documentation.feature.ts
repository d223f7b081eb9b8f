/*
 * Describes the guides as a feature at /documentation, whose view is imported only when load is
 * called.
 */
import type { FeatureDescriptor } from '../../core/ui/feature'

export const documentationFeature: FeatureDescriptor = {
  id: 'documentation',
  path: '/documentation',
  navLabel: 'nav.documentation',
  navLabelFallback: 'Documentation',
  navSection: 'system',
  navOrder: 70,
  iconName: 'documentation',
  load: () => import('./documentation.view'),
}

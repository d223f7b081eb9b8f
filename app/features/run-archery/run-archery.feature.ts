/*
 * Describes the page to the application's shell: its path, its place in the navigation and what it
 * requires.
 */
import type { FeatureDescriptor } from '../../core/ui/feature'

export const runArcheryFeature: FeatureDescriptor = {
  id: 'run-archery',
  path: '/run-archery',
  navLabel: 'nav.runArchery',
  navLabelFallback: 'Run Archery',
  navSection: 'primary',
  navGroup: 'more',
  navOrder: 73,
  iconName: 'run-archery',
  requiredFeature: 'results',
  requiresTournament: true,
  // The dynamic import keeps the view and its styles out of the first load until the page is
  // opened.
  load: () => import('./run-archery.view'),
}

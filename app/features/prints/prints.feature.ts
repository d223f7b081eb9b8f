/*
 * Describes the printouts screen to the application; the dynamic import keeps its view and styles
 * unloaded until load is called.
 */
import type { FeatureDescriptor } from '../../core/ui/feature'

/** Every paper of the competition day. */
export const printsFeature: FeatureDescriptor = {
  id: 'prints',
  path: '/prints',
  navLabel: 'nav.prints',
  navLabelFallback: 'Printouts',
  navSection: 'primary',
  navGroup: 'day',
  navOrder: 62,
  iconName: 'prints',
  requiredFeature: 'results',
  alsoReads: ['tournaments', 'finals'],
  requiresTournament: true,
  load: () => import('./prints.view'),
}

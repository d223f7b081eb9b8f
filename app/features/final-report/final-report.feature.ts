/*
 * Describes the final report screen to the app: its path, what it requires, its navigation entry,
 * which stays hidden, and its view, loaded on demand.
 */
import type { FeatureDescriptor } from '../../core/ui/feature'

/** The exports of the competition lead here. */
export const finalReportFeature: FeatureDescriptor = {
  id: 'final-report',
  path: '/final-report',
  navLabel: 'nav.finalReport',
  navLabelFallback: 'Final report',
  navSection: 'primary',
  navGroup: 'more',
  navOrder: 90,
  iconName: 'final-report',
  requiredFeature: 'results',
  alsoReads: ['tournaments'],
  requiresTournament: true,
  visibleInNav: false,
  load: () => import('./final-report.view'),
}

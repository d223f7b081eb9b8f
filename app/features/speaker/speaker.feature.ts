/*
 * Registers the announcer page under its path and navigation entry; the view is imported only when
 * load is called.
 */
import type { FeatureDescriptor } from '../../core/ui/feature'

export const speakerFeature: FeatureDescriptor = {
  id: 'speaker',
  path: '/speaker',
  navLabel: 'nav.speaker',
  navLabelFallback: 'Announcer',
  navSection: 'primary',
  navGroup: 'day',
  navOrder: 64,
  iconName: 'speaker',
  requiredFeature: 'results',
  alsoReads: ['tournaments'],
  requiresTournament: true,
  load: () => import('./speaker.view'),
}

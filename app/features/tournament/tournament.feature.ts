import type { FeatureDescriptor } from '../../core/ui/feature'

/** A competition as its organiser prepares it. */
export const tournamentFeature: FeatureDescriptor = {
  id: 'tournament',
  path: '/tournament',
  // The command palette and old links use it.
  aliases: ['/tournaments'],
  navLabel: 'nav.tournament',
  navLabelFallback: 'Tournament',
  navSection: 'primary',
  navGroup: 'prepare',
  navOrder: 15,
  iconName: 'tournament',
  requiredFeature: 'tournaments',
  load: () => import('./tournament.view'),
}

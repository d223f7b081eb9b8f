import { selectedTournamentOf } from '../../../core/services/session.service'
import type { PlayerAddress } from '../../../core/ui/player-address'
import type { ServiceLocator } from '../../../core/ui/services'
import { shareFor } from './shared-readings'

/** A little less than the time between two readings of an area. */
const FRESH_MS = 29_000

/** Asks nothing yet, so that a player stands on the page whatever fails. */
export function createPlayerViewModel(locator: ServiceLocator, shown: PlayerAddress) {
  const tv = locator.get('repositoryFactory').create('tv')
  const day = locator.get('repositoryFactory').create('day')
  return {
    i18n: locator.get('i18n'),
    shown,
    /** The competition that the address names, else the selected one. */
    competition: async () => shown.competition || selectedTournamentOf(await locator.get('sessionService').load()),
    readChannel: tv.channel,
    readScreens: shareFor(FRESH_MS, tv.state),
    readDay: shareFor(FRESH_MS, (tournamentId) => day.readDay(tournamentId, {})),
  }
}
export type PlayerViewModel = ReturnType<typeof createPlayerViewModel>

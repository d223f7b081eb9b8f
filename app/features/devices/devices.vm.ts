/*
 * Holds what the devices screen knows and does for one competition. Loading fills the shared
 * state; watched() then combines it with the present time, and shown() adds the filters. Changing
 * a filter or the view only draws again, whereas change() works on the server data and loads it
 * anew. Filters and view are kept by tournament, outside the view model.
 */
import { followCompetition } from '../../core/ui/competition-screen'
import { keptByCompetition } from '../../core/ui/kept'
import { printsAddress } from '../../core/ui/prints-address'
import type { ServiceLocator } from '../../core/ui/services'
import {
  currentSessionOf,
  diagnosticsReport,
  type Filters,
  filterDevices,
  targetCards,
  watchDevices,
} from './device-states'

/**
 * Copied wherever it is used, because the kept filters are changed in place; sharing this object
 * would alter the defaults and leave nothing to reset to.
 */
const NO_FILTERS: Filters = { session: 0, status: '', search: '', warningsOnly: false }

/** What the screen shows stays so when somebody comes back to it. */
const keptOf = keptByCompetition(() => ({ filters: { ...NO_FILTERS }, view: 'grid' as 'grid' | 'list' }))

export async function createDevicesViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const service = locator.get('repositoryFactory').create('devices')
  const competition = await followCompetition(locator, async (tournamentId) => {
    // The three requests run side by side, and one failure fails the whole load.
    const [tournament, monitor, waiting] = await Promise.all([
      tournamentService.getTournamentById(tournamentId),
      service.monitor({ tournamentId }),
      service.importStatus({ tournamentId }),
    ])
    return { tournament, monitor, waiting }
  })
  if (!competition) return null
  const { tournamentId, state, draw, refresh } = competition
  const kept = keptOf(tournamentId)

  /** The devices as they are at this moment. */
  function watched() {
    // One moment serves both the session and the ages, so they cannot disagree.
    const now = Date.now()
    // The session filter is not passed as the chosen one, so filtering does not alter which
    // session is current or which devices are late.
    const session = currentSessionOf(state.monitor, now)
    const devices = watchDevices(state.monitor.devices, { session: session?.session, now })
    return { now, session, devices }
  }

  return {
    ...competition,
    service,
    /** Where the codes are printed that send devices to the targets. */
    codesAddress: printsAddress(locator.get('router'), 'device-target-qr'),
    kept,
    watched,
    // Computed at each call and not stored. The list follows all filters, the cards only session
    // and search, and the unplaced devices none.
    shown() {
      const { session, devices } = watched()
      return {
        session,
        devices,
        listed: filterDevices(devices, kept.filters),
        cards: targetCards(state.monitor, devices, kept.filters),
        unplaced: devices.filter(({ session, target }) => !session || !target),
      }
    },

    // Fields that are not named in the change keep their value.
    filter(change: Partial<Filters>) {
      Object.assign(kept.filters, change)
      draw()
    },
    // Does not use this, so it can be handed over as a bare handler. The view mode stays.
    resetFilters() {
      Object.assign(kept.filters, NO_FILTERS)
      draw()
    },
    showAs(view: 'grid' | 'list') {
      kept.view = view
      draw()
    },

    report() {
      const { now, session, devices } = watched()
      return diagnosticsReport(state.monitor, devices, { session: session?.session, now })
    },

    /** Does something with the devices, and shows what has come of it. */
    async change<Answer>(work: (competition: { tournamentId: number }) => Promise<Answer>) {
      // If the work fails, the error goes to the caller and nothing is reloaded. Otherwise the
      // answer comes after the refresh.
      const answer = await work({ tournamentId })
      await refresh()
      return answer
    },
  }
}
export type DevicesViewModel = NonNullable<Awaited<ReturnType<typeof createDevicesViewModel>>>

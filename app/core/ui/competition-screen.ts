import type { Operation } from '../engine/operations/declare'
import type { TournamentDetails } from '../engine/tournaments/tournament-details'
import { createListeners } from '../listeners'
import { sendPageEvent } from '../page-events'
import { selectedTournamentOf } from '../services/session.service'
import { keepCurrent } from './keep-current'
import { loadLocks } from './lock/lock-state'
import type { ServiceLocator } from './services'

interface Read {
  /** Nothing once somebody has deleted the competition. */
  tournament?: Pick<TournamentDetails, 'ToCode'> | null
}

/**
 * What the view model of a screen about the selected competition begins with: all that `read` answers, in `state`, kept
 * current while the screen is visible. Answers nothing while no competition is selected.
 */
export async function followCompetition<Stored extends Read>(
  locator: ServiceLocator,
  read: (tournamentId: number) => Promise<Stored>,
) {
  const saveService = locator.get('saveService')
  const featureAccessService = locator.get('featureAccessService')
  const tournamentId = selectedTournamentOf(await locator.get('sessionService').load())

  async function readStored() {
    // The first drawing already shows what is locked.
    const [stored] = await Promise.all([read(tournamentId), loadLocks(tournamentId)])
    return stored
  }
  const first = tournamentId ? ((await saveService.latest(readStored)) ?? (await readStored())) : null
  if (!first?.tournament) return null

  type Found = Stored & { tournament: NonNullable<Stored['tournament']> }
  const state = first as Found
  const listeners = createListeners()

  function draw() {
    listeners.tell()
  }

  /** Takes over what has been read, or what a write has answered. */
  function show(stored: Partial<Stored>) {
    if ('tournament' in stored && !stored.tournament) return sendPageEvent('marwen:route-retry')
    Object.assign(state, stored)
    draw()
  }

  return {
    i18n: locator.get('i18n'),
    toastService: locator.get('toastService'),
    saveService,
    tournamentId,
    state,

    /** Whether the user may do this with the competition; without it, its control is not drawn. */
    may: (operation: Operation) => featureAccessService.canAsk(operation, state.tournament.ToCode),

    draw,
    show,

    /** Calls the listener after each change, until the element has left the page. */
    onChange(element: Element, listener: () => void) {
      listeners.add(element, listener)
    },

    /** Reads all again, after a change whose consequences only the store knows. */
    async refresh() {
      const stored = await saveService.latest(readStored)
      if (stored) show(stored)
    },

    /** Shows what others change, until the screen has left the page. */
    follow(screen: Element) {
      keepCurrent(screen, { saveService, read: readStored, show })
    },
  }
}

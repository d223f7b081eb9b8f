import { LOCK_BITS } from '../../core/engine/locks/locks'
import type { Operation } from '../../core/engine/operations/declare'
import type { OfficialsStore } from '../../core/engine/tournaments/officials.store'
import type { TournamentBundle, TournamentDetails } from '../../core/engine/tournaments/tournament.store'
import type { ListName } from '../../core/engine/tournaments/tournament-bundle'
import type { TournamentFields } from '../../core/engine/tournaments/tournament-fields'
import { selectedTournamentOf } from '../../core/services/session.service'
import type { ServiceLocator } from '../../core/ui/services'

/** What the views show of the competition besides its own row. A view that shows more adds it here. */
const LISTS = ['sessions', 'distance_info', 'scheduler', 'divisions', 'classes', 'events'] as const satisfies ListName[]
type ShownList = (typeof LISTS)[number]

/** The competition as it is stored, by the names of its bundle. */
interface TournamentState extends Pick<TournamentBundle, ShownList> {
  tournament: TournamentDetails
  officials: Awaited<ReturnType<OfficialsStore['getJudges']>>
}

/** Answers nothing while no competition is selected. */
export async function createTournamentViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const saveService = locator.get('saveService')
  const featureAccessService = locator.get('featureAccessService')
  const tournamentId = selectedTournamentOf(await locator.get('sessionService').load())

  async function readStored(lists: readonly ShownList[]) {
    const [stored, officials] = await Promise.all([
      tournamentService.getTournamentLists(tournamentId, lists.join()),
      tournamentService.getJudges(tournamentId),
    ])
    return { ...stored, officials }
  }
  const first = tournamentId ? await readStored(LISTS) : null
  if (!first?.tournament) return null

  const state = first as TournamentState
  let draw = () => {}

  return {
    i18n: locator.get('i18n'),
    router: locator.get('router'),
    toastService: locator.get('toastService'),
    tournamentService,
    sessionService: locator.get('sessionService'),
    saveService,
    state,

    /** Draws the screen again: after each change of what its views show. */
    draw: () => draw(),
    onDraw(listener: () => void) {
      draw = listener
    },

    /** Reads lists again, after a save those that it may have changed; the row and the officials come along. */
    async refresh(...lists: ShownList[]) {
      const stored = await saveService.latest(() => readStored(lists))
      if (stored?.tournament) Object.assign(state, stored)
      draw()
    },

    /** Whether the user may do this with the competition; without it, its control is not drawn. */
    may: (operation: Operation) => featureAccessService.canAsk(operation, state.tournament.ToCode),

    /** Whether the tournament data is locked: then its controls are there, but disabled. */
    isLocked: () => (state.tournament.ToBlock & LOCK_BITS.tournamentData) !== 0,

    /**
     * Saves columns of the competition's own row. `was` says what stood in them when the user began, so that nobody's
     * change is overwritten unseen.
     */
    async updateTournament(change: TournamentFields, was: TournamentFields) {
      const label = state.tournament.ToName
      const stored = await saveService.save('tournament', 'updateTournament', [tournamentId, { ...change, was }], {
        label,
        shownIn: document.body,
      })
      if (stored) state.tournament = stored
      draw()
    },
  }
}
export type TournamentViewModel = NonNullable<Awaited<ReturnType<typeof createTournamentViewModel>>>

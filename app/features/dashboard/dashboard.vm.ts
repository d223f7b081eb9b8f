import { type Day, localDay } from '../../core/days'
import type { Operation } from '../../core/engine/operations/declare'
import type { OfficialsStore } from '../../core/engine/tournaments/officials.store'
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import type { TournamentBundle, TournamentSummary } from '../../core/engine/tournaments/tournament.store'
import {
  chooseFocusTournament,
  sortByTiming,
  type TimedTournament,
} from '../../core/engine/tournaments/tournament-timing'
import { sendPageEvent } from '../../core/page-events'
import { areAlike } from '../../core/records'
import { selectedTournamentOf } from '../../core/services/session.service'
import { navConditionsOf } from '../../core/ui/nav-conditions'
import { offeredRoutes } from '../../core/ui/offered-routes'
import type { ServiceLocator } from '../../core/ui/services'

/** The competition that the screen is about. */
export interface SelectedTournament {
  tournament: TimedTournament
  /** All that tells how it is prepared, for those who may read that. */
  preparation?: {
    bundle: TournamentBundle
    officials: Awaited<ReturnType<OfficialsStore['getJudges']>>
  }
}

interface DashboardState {
  today: Day
  tournaments: TimedTournament[]
  selected: SelectedTournament | null
  /** What the user looks for among the other competitions. */
  query: string
  /** The organiser's, as addresses; they come after everything else. */
  logos: string[]
}

export async function createDashboardViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const sessionService = locator.get('sessionService')
  const state: DashboardState = { today: localDay(), tournaments: [], selected: null, query: '', logos: [] }

  /** Whether the user may ask for this: on a competition, or on none. */
  const may = (operation: Operation, tournament?: TimedTournament) =>
    locator.get('featureAccessService').canAsk(operation, tournament?.ToCode)

  async function read(tournament: TimedTournament): Promise<SelectedTournament> {
    if (!may(tournamentOperations.getTournamentBundle, tournament)) return { tournament }
    const [bundle, officials] = await Promise.all([
      tournamentService.getTournamentBundle(tournament.ToId),
      tournamentService.getJudges(tournament.ToId),
    ])
    return { tournament, preparation: { bundle, officials } }
  }

  async function listTournaments() {
    const tournaments = await tournamentService.listTournaments()
    await locator.get('featureAccessService').followCodes(tournaments.map(({ ToCode }) => ToCode))
    return tournaments
  }

  const keepSelection = (tournament?: TimedTournament) =>
    sessionService.save({
      selectedTournamentId: tournament?.ToId ?? '',
      selectedTournamentCode: tournament?.ToCode ?? '',
    })

  /** Lists the competitions, and selects the one that runs or comes next where the user has selected none of them. */
  async function loadTournaments() {
    const [session, tournaments] = await Promise.all([sessionService.load(), listTournaments()])
    const selectedId = selectedTournamentOf(session)
    state.today = localDay()
    state.tournaments = sortByTiming(tournaments, state.today)
    const tournament = chooseFocusTournament(state.tournaments, selectedId)
    state.selected = tournament ? await read(tournament) : null
    if ((tournament?.ToId ?? 0) === selectedId) return
    // Whoever has opened another meanwhile, as by a scanned code, works on that one.
    if (selectedTournamentOf(await sessionService.load()) === selectedId) await keepSelection(tournament)
  }

  let latestChoice = 0

  await loadTournaments()
  return {
    i18n: locator.get('i18n'),
    router: locator.get('router'),
    toastService: locator.get('toastService'),
    saveService: locator.get('saveService'),
    appConfig: locator.get('appConfig'),
    repositoryFactory: locator.get('repositoryFactory'),
    tournamentService,
    sessionService,
    state,

    may,

    /** The screens about a competition that the user may open, as the menu lists them. */
    screens() {
      const services = { authService: locator.get('authService'), sessionService }
      const conditions = { runtime: locator.get('runtime'), ...navConditionsOf(services) }
      return offeredRoutes(locator.get('router').routes, locator.get('featureAccessService'), conditions)
        .filter(({ requiresTournament, visibleInNav }) => requiresTournament && visibleInNav)
        .sort((a, b) => a.navOrder - b.navOrder)
    },

    /** The copies of the selected competition, else of all. One that is restored brings its settings along, and this screen opens anew. */
    backups() {
      const { ToId: id, ToCode: code } = state.selected?.tournament ?? {}
      const [backupService, saveService, i18n, runtime, toastService, router] = [
        locator.get('backupService'),
        locator.get('saveService'),
        locator.get('i18n'),
        locator.get('runtime'),
        locator.get('toastService'),
        locator.get('router'),
      ]
      const reload = () => locator.get('settingsService').initialize()
      const services = { backupService, saveService, i18n, runtime, toastService, router }
      return { services, tournament: id && code ? { id, code } : undefined, reload }
    },

    /** Makes a competition the one that all screens work on. Of choices in quick succession the last one counts. */
    async selectTournament(tournamentId: number) {
      const choice = ++latestChoice
      const selected = await read(state.tournaments.find(({ ToId }) => ToId === tournamentId)!)
      if (choice !== latestChoice) return
      // Somebody else has deleted it since it was listed.
      if (selected.preparation && !selected.preparation.bundle.tournament) return loadTournaments()
      state.selected = selected
      state.query = ''
      await keepSelection(selected.tournament)
    },

    listTournaments,

    async loadLogos() {
      const { brandingLogoLeft, brandingLogoRight } = await locator.get('settingsService').getLogos()
      state.logos = [brandingLogoLeft, brandingLogoRight].filter(Boolean)
    },

    /** Takes up what others have created, renamed and deleted meanwhile; answers whether that was anything. */
    async updateList(tournaments: readonly TournamentSummary[]): Promise<boolean> {
      const listed = sortByTiming(tournaments, localDay())
      if (areAlike(listed, state.tournaments)) return false
      const { selected } = state
      const tournament = listed.find(({ ToId }) => ToId === selected?.tournament.ToId)
      if (!selected || !tournament) await loadTournaments()
      else Object.assign(state, { tournaments: listed, selected: { ...selected, tournament } })
      return true
    },

    /** How many changes of a competition the Marwen web does not have yet; nothing where it did not come from there. */
    countWaiting: async (tournamentId: number) => locator.get('syncCoordinator')?.countWaitingOf(tournamentId),

    /** Whether a copy is made before a competition is deleted. */
    keepsCopy: async () => (await locator.get('backupService').getBackupSettings()).beforeDangerousActions,

    async deleteTournament({ ToId, ToCode }: Pick<TimedTournament, 'ToId' | 'ToCode'>) {
      await tournamentService.deleteTournament(ToId, { code: ToCode })
      const signIn = await locator.get('authService').refresh()
      // Whoever had a right to this one alone may open nothing any more, which the router says.
      if (!may(tournamentOperations.listTournaments)) return sendPageEvent('marwen:auth-changed', signIn)
      await loadTournaments()
    },
  }
}
export type DashboardViewModel = Awaited<ReturnType<typeof createDashboardViewModel>>

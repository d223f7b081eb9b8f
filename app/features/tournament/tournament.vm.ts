import { phaseNamed } from '../../core/engine/locks/locks'
import type { Operation } from '../../core/engine/operations/declare'
import type { OfficialsStore } from '../../core/engine/tournaments/officials.store'
import { PREFERENCES_MODULE, preferencesIn } from '../../core/engine/tournaments/preferences'
import type { TournamentBundle } from '../../core/engine/tournaments/tournament.store'
import type { ListName } from '../../core/engine/tournaments/tournament-bundle'
import type { TournamentDetails } from '../../core/engine/tournaments/tournament-details'
import type { TournamentFields } from '../../core/engine/tournaments/tournament-fields'
import { sendPageEvent } from '../../core/page-events'
import { selectedTournamentOf } from '../../core/services/session.service'
import { keepCurrent } from '../../core/ui/keep-current'
import { loadLocks } from '../../core/ui/lock/lock-state'
import type { ServiceLocator } from '../../core/ui/services'
import type { Logos } from './logos'
import { createSaving } from './saving'
import { scheduleChecks } from './schedule-checks'

/** What the views show of the competition besides its own row. A view that shows more adds it here. */
const LISTS = [
  'sessions',
  'distance_info',
  'scheduler',
  'grids',
  'fin_schedule',
  'countries',
  'divisions',
  'classes',
  'sub_class',
  'tournament_distances',
  'target_faces',
  'events',
  'event_class',
  'modules_parameters',
] as const satisfies ListName[]
type ShownList = (typeof LISTS)[number]

/** What several people work on at the same time. */
const SHARED: readonly ShownList[] = ['sessions', 'distance_info', 'scheduler']

/** The competition as it is stored, by the names of its bundle. */
interface TournamentState extends Pick<TournamentBundle, ShownList> {
  /** Its own row, with what its user has changed there and nobody has stored yet. */
  tournament: TournamentDetails
  officials: Awaited<ReturnType<OfficialsStore['getJudges']>>
  /** Nothing until they are read. */
  logos?: Logos
}

/** Answers nothing while no competition is selected. */
export async function createTournamentViewModel(locator: ServiceLocator) {
  const i18n = locator.get('i18n')
  const toastService = locator.get('toastService')
  const tournamentService = locator.get('tournamentService')
  const saveService = locator.get('saveService')
  const featureAccessService = locator.get('featureAccessService')
  const sessionService = locator.get('sessionService')
  const tournamentId = selectedTournamentOf(await sessionService.load())

  async function readStored(lists: readonly ShownList[]) {
    const [stored, officials] = await Promise.all([
      tournamentService.getTournamentLists(tournamentId, lists.join()),
      tournamentService.getJudges(tournamentId),
      // The first drawing already shows what is locked.
      loadLocks(tournamentId),
    ])
    return { ...stored, officials }
  }
  const readAll = () => readStored(LISTS)
  const first = tournamentId ? ((await saveService.latest(readAll)) ?? (await readAll())) : null
  if (!first?.tournament) return null

  const state = first as TournamentState
  let stored = first.tournament
  let drawScreen = () => {}

  /** Changes of the competition's own row that are not stored yet. */
  const unsaved = () =>
    saveService
      .of('tournament', 'updateTournament')
      .filter(({ args: [id], state }) => id === tournamentId && state !== 'refused')

  function draw() {
    const changes = unsaved().map(({ args: [, { was, ...change }] }) => change)
    state.tournament = Object.assign({}, stored, ...changes)
    drawScreen()
  }

  /** Takes over the competition's row. Its name stands in the header, and its code in the selection. */
  async function show(tournament: TournamentDetails) {
    const { ToName, ToCode } = stored
    stored = tournament
    draw()
    if (tournament.ToName !== ToName) sendPageEvent('marwen:shell-meta-changed')
    if (tournament.ToCode === ToCode) return
    const selection = await sessionService.load()
    if (selectedTournamentOf(selection) !== tournamentId) return
    await sessionService.save({ ...selection, selectedTournamentCode: tournament.ToCode })
  }

  async function showStored({ tournament, ...others }: Awaited<ReturnType<typeof readStored>>) {
    // Somebody has deleted the competition.
    if (!tournament) return void sendPageEvent('marwen:route-retry')
    Object.assign(state, others)
    await show(tournament)
  }

  /** Reads lists again, after a save those that it may have changed; the row and the officials come along. */
  async function refresh(...lists: ShownList[]) {
    const read = await saveService.latest(() => readStored(lists))
    if (read) await showStored(read)
  }

  const saving = createSaving(
    { i18n, toastService, saveService },
    { name: () => stored.ToName, checks: () => scheduleChecks(state.tournament, state.sessions, i18n.t) },
  )
  const { storedOrWaiting } = saving

  return {
    i18n,
    tournamentId,
    router: locator.get('router'),
    toastService,
    settingsService: locator.get('settingsService'),
    hasInscriptions: locator.get('inscriptionsSync').isConfigured(),
    participantsSync: locator.get('participantsSync'),
    backupService: locator.get('backupService'),
    runtime: locator.get('runtime'),
    tournamentService,
    rulesService: locator.get('repositoryFactory').create('rules'),
    sessionService,
    saveService,
    state,
    /** The padlock of all that this screen writes. Its dialogs get it, too. */
    lock: { i18n, tournamentId, phase: phaseNamed('tournamentData') },

    /** Shows what has changed. */
    draw,
    /** Draws the screen with `listener` from now on, also after changes that others have made or that had to wait. */
    drawWith(screen: Element, listener: () => void) {
      drawScreen = listener
      saveService.onChange(screen, draw)
      keepCurrent(screen, { saveService, read: () => readStored(SHARED), show: showStored })
    },

    refresh,
    ...saving,

    /** Whether the user may do this with the competition; without it, its control is not drawn. */
    may: (operation: Operation) => featureAccessService.canAsk(operation, stored.ToCode),

    /**
     * Saves columns of the competition's own row. `was` says what stood in them when the user began, so that nobody's
     * change is overwritten unseen. `shownIn` shows a refusal.
     */
    updateTournament: (change: TournamentFields, was: TournamentFields, shownIn: Element) =>
      storedOrWaiting(shownIn, async (options) => {
        const sent = { ...change, was }
        const tournament = await saveService.save('tournament', 'updateTournament', [tournamentId, sent], options)
        if (tournament) await show(tournament)
        // Those that are shot in the same place, or have no times yet, move along.
        if ('ToWhere' in change || 'ToWhenFrom' in change) await refresh('sessions', 'distance_info')
      }),

    /** Shows the programme on paper. */
    exportSchedule: () => locator.get('pdfExportService').exportSchedule({ tournamentId }),

    /** What the organiser prefers for this competition, by name. */
    preferences: () => preferencesIn(state.modules_parameters),

    savePreference: (name: string, value: string, shownIn: Element) =>
      storedOrWaiting(shownIn, async (options) => {
        const change = { module: PREFERENCES_MODULE, tournamentId, values: { [name]: value } }
        await saveService.save('settings', 'saveParameters', [change], options)
        await refresh('modules_parameters')
      }),
  }
}
export type TournamentViewModel = NonNullable<Awaited<ReturnType<typeof createTournamentViewModel>>>

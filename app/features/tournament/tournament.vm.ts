import { phaseNamed } from '../../core/engine/locks/locks'
import { sessionDraftsOf } from '../../core/engine/sessions/session-drafts'
import type { LogoSlot } from '../../core/engine/tournaments/logos.store'
import type { OfficialsStore } from '../../core/engine/tournaments/officials.store'
import { PREFERENCES_MODULE, preferencesIn } from '../../core/engine/tournaments/preferences'
import type { TournamentBundle } from '../../core/engine/tournaments/tournament.store'
import type { ListName } from '../../core/engine/tournaments/tournament-bundle'
import type { TournamentDetails } from '../../core/engine/tournaments/tournament-details'
import type { TournamentFields } from '../../core/engine/tournaments/tournament-fields'
import { selectedTournamentOf } from '../../core/services/session.service'
import { followCompetition } from '../../core/ui/competition-screen'
import type { ServiceLocator } from '../../core/ui/services'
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
const SHARED: readonly ShownList[] = ['sessions', 'distance_info', 'scheduler', 'fin_schedule']

/** The competition as it is stored, by the names of its bundle. */
interface Stored extends Pick<TournamentBundle, ShownList> {
  tournament: TournamentDetails
  officials: Awaited<ReturnType<OfficialsStore['getJudges']>>
}

/** Each as an address that an image can show; empty where there is none. */
type Logos = Record<LogoSlot, string>

export async function createTournamentViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const sessionService = locator.get('sessionService')

  const readLists = (lists: readonly ShownList[]) => async (tournamentId: number) => {
    const [stored, officials] = await Promise.all([
      tournamentService.getTournamentLists(tournamentId, lists.join()),
      tournamentService.getJudges(tournamentId),
    ])
    return { ...stored, officials } as Stored
  }

  const competition = await followCompetition(locator, readLists(LISTS), {
    readAgain: readLists(SHARED),
    unsaved: {
      tournament: {
        updateTournament: ({ tournament }, _id, { was: _was, ...change }) => ({
          tournament: Object.assign({}, tournament, change),
        }),
      },
    },
  })
  if (!competition) return null
  const { i18n, toastService, saveService, tournamentId, show } = competition
  /** The logos and the name of the rule set come after the rest. */
  const state = Object.assign(competition.state, { logos: undefined as Logos | undefined, setName: '' })

  /** Reads lists again, after a save those that it may have changed; the row and the officials come along. */
  const refresh = (...lists: ShownList[]) => competition.refreshPart(readLists(lists))

  /** The selection names the competition by its code, too. */
  async function keepSelected({ ToCode }: TournamentDetails) {
    const selection = await sessionService.load()
    if (selectedTournamentOf(selection) !== tournamentId || selection.selectedTournamentCode === ToCode) return
    await sessionService.save({ ...selection, selectedTournamentCode: ToCode })
  }

  const saving = createSaving(
    { i18n, toastService, saveService },
    {
      name: () => state.tournament.ToName,
      checks: () => scheduleChecks(state.tournament, sessionDraftsOf(state), i18n.t),
    },
  )
  const { storedOrWaiting } = saving

  return {
    ...competition,
    router: locator.get('router'),
    managesTeam: locator.get('featureAccessService').canPerformActionOn('team.manage', tournamentId),
    settingsService: locator.get('settingsService'),
    hasInscriptions: locator.get('inscriptionsSync').isConfigured(),
    participantsSync: locator.get('participantsSync'),
    resultsSync: locator.get('resultsSync'),
    publication: locator.get('repositoryFactory').create('publication'),
    printsService: locator.get('printsService'),
    backupService: locator.get('backupService'),
    runtime: locator.get('runtime'),
    tournamentService,
    rulesService: locator.get('repositoryFactory').create('rules'),
    sessionService,
    state,
    /** The padlock of all that this screen writes. Its dialogs get it, too. */
    lock: { i18n, tournamentId, phase: phaseNamed('tournamentData') },

    refresh,
    ...saving,

    /**
     * Saves columns of the competition's own row. `was` says what stood in them when the user began, so that nobody's
     * change is overwritten unseen. `shownIn` shows a refusal.
     */
    updateTournament: (change: TournamentFields, was: TournamentFields, shownIn: Element) =>
      storedOrWaiting(shownIn, async (options) => {
        const sent = { ...change, was }
        const tournament = await saveService.save('tournament', 'updateTournament', [tournamentId, sent], options)
        if (tournament) {
          await locator.get('featureAccessService').followCodes([tournament.ToCode])
          show({ tournament })
          await keepSelected(tournament)
        }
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

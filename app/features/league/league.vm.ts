import type { SyncReport } from '../../core/engine/league/league.store'
import {
  generateLeagueSuffixes,
  getEnabledLeagueStages,
  type LeagueIssue,
  type LeagueSettings,
  validateLeagueSettings,
} from '../../core/engine/league/league-settings'
import type { Fields } from '../../core/records'
import { followCompetition } from '../../core/ui/competition-screen'
import type { ServiceLocator } from '../../core/ui/services'

/** What is changed of the settings and not stored yet outlives the screen, by competition. */
const drafts = new Map<number, Partial<LeagueSettings>>()

window.addEventListener('beforeunload', (event) => {
  if (drafts.size) event.preventDefault()
})

/** The selected competition holds the league. */
export async function createLeagueViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const service = locator.get('repositoryFactory').create('league')
  const competition = await followCompetition(locator, async (tournamentId) => {
    const [tournament, league, tournaments] = await Promise.all([
      tournamentService.getTournamentById(tournamentId),
      service.getSettings(tournamentId),
      tournamentService.listTournaments(),
    ])
    return { tournament, league, tournaments }
  })
  if (!competition) return null
  const { tournamentId, state, draw, refresh } = competition
  let report: SyncReport | undefined
  let issues: LeagueIssue[] = []
  let isBusy = false

  /** The settings with all that is changed and not stored yet. */
  const settings = (): LeagueSettings => ({ ...state.league.settings, ...drafts.get(tournamentId) })

  /** The same, with what colleagues have stored meanwhile: all of it is sent. */
  async function latestSettings() {
    await refresh()
    return settings() as unknown as Fields
  }

  const legName = (name: string | number) => competition.i18n.t('league.setup.legName', { name }, 'Manche {name}')

  /** Shows while it lasts that something is under way, and asks for nothing else meanwhile. */
  async function during<Answer>(work: () => Promise<Answer>) {
    isBusy = true
    draw()
    try {
      return await work()
    } finally {
      isBusy = false
      draw()
    }
  }

  return {
    ...competition,
    pdfExportService: locator.get('pdfExportService'),
    settings,
    legName,
    report: () => report,
    issues: () => issues,
    isBusy: () => isBusy,
    isChanged: () => drafts.has(tournamentId),
    isLeague: () => {
      const { leagueName, masterCode, stages } = state.league.settings
      return Boolean(leagueName || masterCode || stages.length)
    },
    stages: () => getEnabledLeagueStages(state.league.settings),
    /** Those that have no points. */
    pointless: () => state.league.teams.filter(({ total }) => !total).map(({ teamName }) => teamName),

    /** Takes up a change; it is stored with the next save or synchronisation. */
    change(change: Partial<LeagueSettings>) {
      drafts.set(tournamentId, { ...drafts.get(tournamentId), ...change })
      issues = []
      draw()
    },
    forget() {
      drafts.delete(tournamentId)
      issues = []
      draw()
    },

    /** Whether the settings can be stored; else the screen lists why not. */
    check() {
      issues = validateLeagueSettings(settings(), { masterTournamentId: tournamentId })
      draw()
      return !issues.length
    },

    save: () =>
      during(async () => {
        await service.saveSettings(tournamentId, await latestSettings())
        drafts.delete(tournamentId)
        await refresh()
      }),

    /** Turns results into points: those of all legs or of one, or only shows what would come of it. */
    synchronise: ({ leg, dryRun = false }: { leg?: number; dryRun?: boolean } = {}) =>
      during(async () => {
        const request = { dryRun, settings: await latestSettings() }
        const answer = leg
          ? await service.syncLeg(tournamentId, leg, request)
          : await service.syncQualification(tournamentId, request)
        report = answer
        if (!dryRun) {
          drafts.delete(tournamentId)
          await refresh()
        }
        return answer
      }),

    async match(mappingKey: string, qualificationId: number) {
      const { mappings } = await service.saveMappings(tournamentId, {
        mappings: { [mappingKey]: qualificationId || null },
      })
      state.league.settings.manualMappings = mappings
      draw()
    },

    readLeague: (id: number) => service.getSettings(id),
    createLeague: (request: { leagueName: string; masterCode: string; numLegs: number; masterTournamentId: number }) =>
      during(async () => {
        const answer = await service.createLeague({
          ...request,
          legNames: generateLeagueSuffixes(request.numLegs).map(legName),
        })
        if (request.masterTournamentId === tournamentId) drafts.delete(tournamentId)
        await refresh()
        return answer
      }),
  }
}
export type LeagueViewModel = NonNullable<Awaited<ReturnType<typeof createLeagueViewModel>>>

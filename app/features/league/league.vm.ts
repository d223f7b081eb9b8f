import type { SyncReport } from '../../core/engine/league/league.store'
import {
  generateLeagueSuffixes,
  getEnabledLeagueStages,
  type LeagueIssue,
  type LeagueSettings,
  validateLeagueSettings,
} from '../../core/engine/league/league-settings'
import { mergeChanges } from '../../core/merge'
import type { Fields } from '../../core/records'
import { followCompetition } from '../../core/ui/competition-screen'
import { drawAfterPress } from '../../core/ui/dom'
import type { ServiceLocator } from '../../core/ui/services'

/** Settings that are changed and not stored yet, with those that they were changed from. */
interface Draft {
  seen: LeagueSettings
  typed: LeagueSettings
}

/** They outlive the screen, by competition. */
const drafts = new Map<number, Draft>()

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
  function settings(): LeagueSettings {
    const stored = state.league.settings
    const { seen, typed } = drafts.get(tournamentId) ?? { seen: stored, typed: stored }
    return mergeChanges(seen, typed, stored)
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

  /** Sends the settings whole, and so with what colleagues have stored meanwhile. */
  async function send<Answer>(request: (settings: Fields) => Promise<Answer>, { stores = true } = {}) {
    await refresh()
    const sent = drafts.get(tournamentId)
    const answer = await request(settings() as unknown as Fields)
    if (!stores) return answer
    // What was changed while they were on their way waits for the next save.
    if (drafts.get(tournamentId) === sent) drafts.delete(tournamentId)
    await refresh()
    return answer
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
    change(change: Partial<LeagueSettings>, { isTyped = false } = {}) {
      const typed = { ...settings(), ...change }
      drafts.set(tournamentId, { seen: structuredClone(state.league.settings), typed })
      issues = []
      // A press of a button ends the typing, and the list of issues that goes would move it away.
      if (isTyped) drawAfterPress(document.body, draw)
      else draw()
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

    save: () => during(() => send((settings) => service.saveSettings(tournamentId, settings))),

    /** Turns results into points: those of all legs or of one, or only shows what would come of it. */
    synchronise: ({ leg, dryRun = false }: { leg?: number; dryRun?: boolean } = {}) =>
      during(async () => {
        const sync = (settings: Fields) =>
          leg
            ? service.syncLeg(tournamentId, leg, { dryRun, settings })
            : service.syncQualification(tournamentId, { dryRun, settings })
        report = await send(sync, { stores: !dryRun })
        return report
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

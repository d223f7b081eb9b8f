import { tournamentOperations } from '../../../core/engine/tournaments/tournament.operations'
import type { NewCompetition } from '../../../core/services/creation.service'
import type { CompetitionExport } from '../../../core/services/inscriptions-sync.service'
import { loadRawSet, loadSetsCatalog, type SetEntry } from '../../../core/services/rule-sets'
import { tellSyncOutcome } from '../../../core/ui/inscriptions-sync/sync-flow'
import type { ServiceLocator } from '../../../core/ui/services'
import { competitionFrom, sessionsFrom, setFor } from './inscriptions'

/** Answers nothing to who may create no competition. */
export async function createCreationViewModel(locator: ServiceLocator) {
  const creationService = locator.get('creationService')
  const i18n = locator.get('i18n')
  const inscriptionsSync = locator.get('inscriptionsSync')
  const participantsSync = locator.get('participantsSync')
  const toastService = locator.get('toastService')
  const sessions = locator.get('repositoryFactory').create('session')
  if (!locator.get('featureAccessService').canAsk(tournamentOperations.createFromRulePack)) return null
  const catalog = await loadSetsCatalog()

  const createFromSet = async ({ file, label }: SetEntry, competition: NewCompetition = {}) =>
    creationService.createFromRawSet(await loadRawSet(file), { templateId: file, label, ...competition })

  /** Its archers have chosen between these sessions. */
  async function takeOverSessions(tournamentId: number, competition: NonNullable<CompetitionExport['competition']>) {
    const [first] = await sessions.listSessions(tournamentId)
    if (!first || !competition.sessions?.length) return
    await sessions.replaceTournamentSessions(tournamentId, { sessions: sessionsFrom(competition, first) })
  }

  return {
    i18n,
    router: locator.get('router'),
    toastService,
    tournamentService: locator.get('tournamentService'),
    sessionService: locator.get('sessionService'),
    catalog,
    /** The card whose competition is being made. */
    creating: '',
    createFromSet,

    hasInscriptions: inscriptionsSync.isConfigured(),
    fetchCompetition: inscriptionsSync.fetchCompetition,

    /** Creates the competition as the online registration service has it, links both by the code and brings in the archers. */
    async createFromInscriptions(found: CompetitionExport, syncCode: string) {
      const { competition = {} } = found
      const tournament = await createFromSet(setFor(competition, catalog.sets), competitionFrom(competition))
      await inscriptionsSync.storeSyncCode(tournament.ToId, syncCode).catch(toastService.error)
      await takeOverSessions(tournament.ToId, competition).catch(toastService.error)
      // Without them it is a competition all the same, and they can be brought in later.
      await participantsSync
        .importInto(tournament.ToId, found)
        .then(
          (outcome) => tellSyncOutcome(outcome, { i18n, toastService, tournamentId: tournament.ToId }),
          toastService.error,
        )
      return tournament
    },
  }
}
export type CreationViewModel = NonNullable<Awaited<ReturnType<typeof createCreationViewModel>>>

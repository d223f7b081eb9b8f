import type { KnownBrackets } from '../engine/operations/known-brackets'
import type {
  CancelledEntry,
  OnlineOutcome,
  OnlineRefusal,
  OnlineRegistration,
} from '../engine/registrations/online-registrations'
import type { Repositories } from '../repositories/contracts'
import { buildInscriptionsImportRows } from './inscriptions-import.mapper'
import type { CompetitionExport, InscriptionsSyncService } from './inscriptions-sync.service'

interface Collaborators {
  inscriptionsSync: Pick<InscriptionsSyncService, 'fetchCompetition' | 'getStoredSyncCode' | 'storeSyncCode'>
  onlineRegistrations: Repositories['onlineRegistrations']
  tournamentService: Pick<Repositories['tournament'], 'getTournamentLists'>
}

interface Decided extends KnownBrackets {
  agreed?: string[]
}

interface Accepted {
  rows: OnlineRegistration[]
  cancelled: CancelledEntry[]
  /** Whom the competition has no category for, or the service no licence. */
  skipped: OnlineRefusal[]
}

/** Brings those whom the online registration service has accepted into the competition that is linked to it. */
export function createInscriptionsParticipantsSyncService({
  inscriptionsSync,
  onlineRegistrations,
  tournamentService,
}: Collaborators) {
  /** An answer that is no competition comes from somebody else, such as a network that wants a sign-in. */
  async function fetchCompetition(syncCode: string): Promise<CompetitionExport> {
    if (!syncCode.trim()) throw new Error('tournaments.inscriptions.missingCode')
    const found: CompetitionExport | null = await inscriptionsSync.fetchCompetition(syncCode)
    if (!found?.competition) throw new Error('tournaments.inscriptions.invalidCode')
    return found
  }

  async function readAccepted(tournamentId: number, { competition, entries }: CompetitionExport): Promise<Accepted> {
    const lists = await tournamentService.getTournamentLists(tournamentId, 'sessions,classes,divisions')
    return buildInscriptionsImportRows({
      competition,
      entries: entries?.items,
      tournamentClasses: lists.classes ?? [],
      tournamentDivisions: lists.divisions ?? [],
      tournamentSessions: (lists.sessions ?? []).filter(({ SesType }) => SesType === 'Q'),
    })
  }

  const withSkipped = (outcome: OnlineOutcome, { skipped }: Accepted): OnlineOutcome => ({
    ...outcome,
    leftOut: [...skipped, ...outcome.leftOut],
  })

  return {
    /** What a synchronisation would bring, with all that its `commit` needs. */
    async preview(tournamentId: number) {
      const found = await fetchCompetition(await inscriptionsSync.getStoredSyncCode(tournamentId))
      const accepted = await readAccepted(tournamentId, found)
      const { rows, cancelled } = accepted
      const outcome = await onlineRegistrations.previewOnline(tournamentId, { rows, cancelled })
      return { accepted, outcome: withSkipped(outcome, accepted) }
    },

    /** Registers them, and follows the service in the conflicts whose ids are given. */
    async commit(tournamentId: number, accepted: Accepted, { agreed = [], takenBack }: Decided = {}) {
      const { rows, cancelled } = accepted
      const change = { rows, cancelled, agreed, takenBack }
      return withSkipped(await onlineRegistrations.importOnline(tournamentId, change), accepted)
    },

    /** Registers the archers of a competition that was just created from the service. */
    async importInto(tournamentId: number, found: CompetitionExport) {
      return this.commit(tournamentId, await readAccepted(tournamentId, found))
    },

    /** Links a competition to the service, once that knows the code. */
    async validateAndStoreToken(tournamentId: number, syncCode: string) {
      await fetchCompetition(syncCode)
      await inscriptionsSync.storeSyncCode(tournamentId, syncCode)
    },

    /** Whether the competition is linked. Nothing is offered while that cannot be read, and the screen works without. */
    async hasValidatedToken(tournamentId: number) {
      try {
        return Boolean(await inscriptionsSync.getStoredSyncCode(tournamentId))
      } catch (error) {
        console.warn('[inscriptions-sync] failed to read stored sync code', error)
        return false
      }
    },
  }
}
export type InscriptionsParticipantsSyncService = ReturnType<typeof createInscriptionsParticipantsSyncService>

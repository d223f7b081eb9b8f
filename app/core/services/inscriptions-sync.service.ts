import type { AppConfig } from '../config'
import { codedError } from '../errors'
import { recordOf } from '../records'
import type { SettingsRepository } from '../repositories/contracts'

/** What the online registration service tells of a competition; any of it may be missing. */
export interface CompetitionExport {
  competition?: {
    name?: string
    discipline?: string
    status?: string
    /** Days, maybe with a time behind them. */
    eventDate?: string
    eventEndDate?: string
    locationName?: string
    locationCity?: string
    organizerName?: string
    organizerEmail?: string
    organizerCode?: string
    /** The rule set that was chosen there, such as "FR/SetFRTAE-Para.json". */
    marwenSetFile?: string
    catalogs?: { categories?: string[]; divisions?: string[] }
    sessions?: { name?: string; sessionDate?: string; startsAt?: string; currentEntries?: number; maxPlaces?: number }[]
    epreuves?: { code?: string; label?: string; slots?: unknown[] }[]
  }
  entries?: { total?: number; countsByStatus?: Record<string, number> }
  payments?: { paidEntries?: number; unpaidEntries?: number; collectedCents?: number }
}

/** The service on which archers register themselves. Both editions ask it from the page. */
export function createInscriptionsSyncService({
  appConfig,
  repository,
}: {
  appConfig: Pick<AppConfig, 'inscriptionsBaseUrl'>
  repository: Pick<SettingsRepository, 'setSetting'>
}) {
  const baseUrl = appConfig.inscriptionsBaseUrl.replace(/\/$/, '')

  /** The sync code that the organiser made there is the only credential. No message may hold it. */
  async function ask<Answer>(path: string, syncCode: string): Promise<Answer> {
    const address = `${baseUrl}/api/v1/registrations/sync/${path}`
    const response = await fetch(address, {
      headers: { Accept: 'application/json', 'X-Sync-Token': syncCode.trim() },
    })
    const answer = await response.json().catch(() => null)
    const { ok, message, error } = recordOf(answer)
    if (response.ok && ok !== false) return answer
    const reason = message || error || `HTTP ${response.status}: ${address}`
    throw codedError(String(error || `http_${response.status}`), String(reason), { status: response.status })
  }

  return {
    /** Whether this installation names such a service. */
    isConfigured: () => baseUrl !== '',

    fetchCompetition: (syncCode: string) => ask<CompetitionExport>('competition', syncCode),

    /** Keeps the code by which a competition is linked to the service. */
    storeSyncCode: (tournamentId: number, syncCode: string) =>
      repository.setSetting(`inscriptionsSync.code.${tournamentId}`, syncCode.trim()),
  }
}
export type InscriptionsSyncService = ReturnType<typeof createInscriptionsSyncService>

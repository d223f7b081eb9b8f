import type { AppConfig } from '../config'
import type {
  OnlineClubPayment,
  OnlineEntryPayment,
  OnlinePrices,
  PushedPayment,
} from '../engine/greffe/online-payments'
import { codedError } from '../errors'
import { askOutside } from '../http/outside-service'
import { recordOf } from '../records'
import type { SettingsRepository } from '../repositories/contracts'

/** Somebody's entry on the online registration service; any of it may be missing. */
export interface InscriptionsEntry extends OnlineEntryPayment {
  /** Only who is `accepted` shoots. */
  status?: string
  archerLastname?: string
  archerFirstname?: string
  archerClub?: string
  /** H for men; F, or D on older entries, for women. */
  gender?: string
  /** The age category that the archer has chosen, such as S1. */
  category?: string
  division?: string
  epreuveCode?: string
  sessionId?: string | number
  chosenSeat?: string
  /** When the archers were told their places. */
  seatPublishedAt?: string
  resultsPublicationOptOut?: boolean
}

/** What the online registration service tells of a competition; any of it may be missing. */
export interface CompetitionExport {
  competition?: OnlinePrices & {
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
    sessions?: {
      id?: string | number
      name?: string
      sessionDate?: string
      startsAt?: string
      currentEntries?: number
      maxPlaces?: number
    }[]
    epreuves?: { code?: string; label?: string; slots?: unknown[] }[]
  }
  entries?: { total?: number; countsByStatus?: Record<string, number>; items?: InscriptionsEntry[] }
  payments?: {
    paidEntries?: number
    unpaidEntries?: number
    collectedCents?: number
    clubPayments?: OnlineClubPayment[]
  }
}

/** Where an archer shoots, such as 01A; null takes the place away that he was told. */
export interface PushedTarget {
  fftaLicence: string
  targetNumber: string | null
}

/** The service on which archers register themselves. Both editions ask it from the page. */
export function createInscriptionsSyncService({
  appConfig,
  repository,
}: {
  appConfig: Pick<AppConfig, 'inscriptionsBaseUrl'>
  repository: Pick<SettingsRepository, 'getAllSettings' | 'setSetting'>
}) {
  const baseUrl = appConfig.inscriptionsBaseUrl.replace(/\/$/, '')
  const settingOf = (tournamentId: number) => `inscriptionsSync.code.${tournamentId}`

  /** The sync code that the organiser made there is the only credential. */
  async function ask<Answer>(path: string, syncCode: string, sent?: object): Promise<Answer> {
    const address = `${baseUrl}/api/v1/registrations/sync/${path}`
    const { ok, status, body } = await askOutside(address, {
      headers: { 'X-Sync-Token': syncCode.trim() },
      sent,
      unreachable: 'inscriptionsSync.errors.unreachable',
    })
    if (ok) return body as Answer
    const { message, error } = recordOf(body)
    throw codedError(String(error || `http_${status}`), String(message || error || `HTTP ${status}: ${address}`), {
      status,
    })
  }

  return {
    /** Whether this installation names such a service. */
    isConfigured: () => baseUrl !== '',

    fetchCompetition: (syncCode: string) => ask<CompetitionExport>('competition', syncCode),

    /** Tells archers where they shoot. */
    async pushTargets(syncCode: string, targets: readonly PushedTarget[]) {
      const { updated, notFound } = recordOf(await ask('targets', syncCode, { targets }))
      return { updated: Number(updated) || 0, notFound: Array.isArray(notFound) ? notFound.length : 0 }
    },

    /** Tells who has paid at the desk, and answers how many registrations are marked so. No mark ever goes. */
    async pushPayments(syncCode: string, payments: readonly PushedPayment[]) {
      const answer = recordOf(await ask('payments', syncCode, { payments }))
      return { updated: Number(recordOf(answer.data ?? answer).updated) || 0 }
    },

    /** The code by which a competition is linked to the service; empty where it is not, or for who may not read it. */
    async getStoredSyncCode(tournamentId: number) {
      if (!baseUrl) return ''
      const settings = await repository.getAllSettings()
      return settings[settingOf(tournamentId)] ?? ''
    },

    storeSyncCode: (tournamentId: number, syncCode: string) =>
      repository.setSetting(settingOf(tournamentId), syncCode.trim()),
  }
}
export type InscriptionsSyncService = ReturnType<typeof createInscriptionsSyncService>

import type { AppConfig, Runtime } from '../config'
import {
  LIVE_MODULE,
  type LiveLink,
  NO_LINK,
  normalizeLiveSettings,
  type Visibility,
} from '../engine/publication/live-link'
import type { LiveTournament } from '../engine/publication/live-tournament'
import { askOutside } from '../http/outside-service'
import { sharedWork } from '../once'
import { type Fields, recordOf } from '../records'
import type { Repositories, SettingsRepository } from '../repositories/contracts'
import { keep, readKept } from '../storage/shell-preferences'
import type { SaveService } from './save.service'

const DEVICE = 'marwen.live.device-id'

/** As in `createResultsSyncService`. */
const PATIENCE_MILLISECONDS = 60_000

/** Tells the service from which browser a competition is published. Nothing depends on it. */
function deviceIdOf(runtime: Runtime) {
  const known = readKept(DEVICE)?.trim()
  if (known) return known
  const signs = crypto.getRandomValues(new Uint32Array(8))
  const id = `${runtime}-${[...signs].map((sign) => (sign % 36).toString(36)).join('')}`
  keep(DEVICE, id)
  return id
}

interface Collaborators {
  appConfig: Pick<AppConfig, 'liveBaseUrl' | 'appVersion' | 'runtime'>
  publication: Pick<Repositories['publication'], 'readSnapshot'>
  /** The parameters of the link's own module. */
  settings: Pick<SettingsRepository, 'getAllSettings'>
  saveService: Pick<SaveService, 'save' | 'stored'>
}

/** The service on whose pages spectators follow a competition. Both editions ask it from the page. */
export function createLiveService({ appConfig, publication, settings, saveService }: Collaborators) {
  const baseUrl = appConfig.liveBaseUrl.replace(/\/$/, '')
  let deviceId: string | undefined
  /** Only who has to do with live pages gets an id. */
  function getDeviceId() {
    deviceId ??= deviceIdOf(appConfig.runtime)
    return deviceId
  }
  const publisher = () => ({ deviceId: getDeviceId(), appVersion: appConfig.appVersion })

  async function ask(path: string, sent: object): Promise<Fields> {
    const address = `${baseUrl}/api/v1/live/${path}`
    const { ok, status, body } = await askOutside(address, {
      sent,
      milliseconds: PATIENCE_MILLISECONDS,
      unreachable: 'live.errors.unreachable',
    })
    const { message, error, data } = recordOf(body)
    if (ok) return recordOf(data || body)
    throw new Error(String(message || recordOf(error).message || `HTTP ${status}: ${address}`))
  }

  const accessOf = ({ LiveInstanceId, PublishSecret }: LiveLink) => ({
    liveInstanceId: LiveInstanceId,
    publishSecret: PublishSecret,
  })

  /** Sent until it is stored, and refused where the competition has another page by then than `link` says. */
  function store(
    tournamentId: number,
    { LiveInstanceId }: LiveLink,
    values: Partial<LiveLink>,
    options: { label: string; shownIn?: Element },
  ) {
    const change = { module: LIVE_MODULE, tournamentId, values, was: { values: { LiveInstanceId } } }
    return saveService.save('settings', 'saveParameters', [change], options)
  }

  return {
    getLiveBaseUrl: () => baseUrl,
    getDeviceId,

    read: async (tournamentId: number) => normalizeLiveSettings(await settings.getAllSettings(tournamentId)),
    store,

    /** Makes a page, and answers all that leads to it. */
    async createLive(tournament: LiveTournament): Promise<LiveLink> {
      const made = await ask('create', { tournament, publisher: publisher() })
      const text = (name: string) => String(made[name] ?? '').trim()
      const link: LiveLink = {
        ...NO_LINK,
        LiveInstanceId: text('liveInstanceId'),
        PublicEventCode: text('publicEventCode'),
        PublishSecret: text('publishSecret'),
        PreviewToken: text('previewToken'),
        Visibility: text('visibility') || 'preview',
        LinkedTournamentCode: tournament.code,
        PreviewUrl: text('previewUrl'),
        PublicUrl: text('publicUrl'),
      }
      // A network that wants a sign-in may have answered in its place.
      if (!link.LiveInstanceId || !link.PublishSecret) throw new Error('live.errors.noPage')
      return link
    },

    /** Sends the competition as it is now, and answers what its user may be told. */
    publishSnapshot: sharedWork(async (tournamentId: number, link: LiveLink) => {
      const snapshot = await saveService.stored(() => publication.readSnapshot(tournamentId))
      const { message } = await ask('publish', { ...accessOf(link), publisher: publisher(), snapshot })
      return { snapshot, message: String(message || 'Snapshot published.') }
    }),

    async updateVisibility(link: LiveLink, visibility: Visibility) {
      const answer = await ask('visibility', { ...accessOf(link), visibility })
      return { Visibility: String(answer.visibility || visibility) }
    },

    /** Whoever has the old link sees nothing any more. */
    async regeneratePreviewToken(link: LiveLink) {
      const { previewToken, previewUrl } = await ask('regenerate-preview-token', accessOf(link))
      return { PreviewToken: String(previewToken ?? ''), PreviewUrl: String(previewUrl ?? '') }
    },
  }
}
export type LiveService = ReturnType<typeof createLiveService>

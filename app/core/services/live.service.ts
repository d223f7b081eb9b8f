import type { AppConfig, Runtime } from '../config'
import {
  LIVE_MODULE,
  type LiveLink,
  NO_LINK,
  normalizeLiveSettings,
  UNKNOWN_VISIBILITY,
  type Visibility,
} from '../engine/publication/live-link'
import type { LiveTournament } from '../engine/publication/live-tournament'
import { versionOf } from '../engine/publication/online-places'
import { namedAmong } from '../engine/registrations/entry-privacy'
import { codedError } from '../errors'
import { askOutside } from '../http/outside-service'
import { sharedWork } from '../once'
import { type Fields, recordOf } from '../records'
import type { Repositories, SettingsRepository } from '../repositories/contracts'
import type { RepositoryFactory } from '../repositories/factory'
import { keep, readKept } from '../storage/shell-preferences'
import { keepPublished, publishTo } from './published-places'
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
  publication: Pick<Repositories['publication'], 'readSnapshot' | 'notePublished'>
  /** The parameters of the link's own module. */
  settings: Pick<SettingsRepository, 'getAllSettings'>
  saveService: Pick<SaveService, 'save' | 'stored' | 'isStored'>
}

interface StoreOptions {
  label: string
  shownIn?: Element
}

/** Whether the service itself has refused a request, rather than somebody before it, or nobody at all. */
const isRefusal = (error: unknown) => Number(recordOf(error).status) < 500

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

  async function ask(path: string, sent: object, milliseconds = PATIENCE_MILLISECONDS): Promise<Fields> {
    const address = `${baseUrl}/api/v1/live/${path}`
    const { ok, status, body } = await askOutside(address, {
      sent,
      milliseconds,
      unreachable: 'live.errors.unreachable',
    })
    const { message, error, data } = recordOf(body)
    if (ok) return recordOf(data || body)
    const reason = String(message || recordOf(error).message || `HTTP ${status}: ${address}`)
    throw codedError(`http_${status}`, reason, { status })
  }

  const accessOf = ({ LiveInstanceId, PublishSecret }: LiveLink) => ({
    liveInstanceId: LiveInstanceId,
    publishSecret: PublishSecret,
  })

  /** Sent until it is stored, and refused where the competition has another page by then than `link` says. */
  function store(tournamentId: number, { LiveInstanceId }: LiveLink, values: Partial<LiveLink>, options: StoreOptions) {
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

    /** Once the competition has another page, or none. */
    forgetPage: (tournamentId: number) =>
      keepPublished(publication, tournamentId, { place: 'live', entries: [], version: 0 }),

    /** Sends the competition as it is now, and answers what its user may be told. */
    publishSnapshot: sharedWork(async (tournamentId: number, link: LiveLink) => {
      const snapshot = await saveService.stored(() => publication.readSnapshot(tournamentId))
      const entries = namedAmong(snapshot.entries.map(({ id, fullName }) => ({ id, name: fullName })))
      const sent = { place: 'live', entries, version: versionOf(snapshot) } as const
      const { message } = await publishTo(publication, tournamentId, sent, () =>
        ask('publish', { ...accessOf(link), publisher: publisher(), snapshot }),
      )
      return { snapshot, message: String(message || 'Snapshot published.') }
    }),

    /** Until the service answers, nobody knows who sees the page: after a reload, too. */
    async updateVisibility(
      tournamentId: number,
      link: LiveLink,
      visibility: Visibility,
      options: StoreOptions,
      milliseconds?: number,
    ) {
      await saveService.isStored(store(tournamentId, link, { Visibility: UNKNOWN_VISIBILITY }, options))
      try {
        const answer = await ask('visibility', { ...accessOf(link), visibility }, milliseconds)
        return { Visibility: String(answer.visibility || visibility) }
      } catch (error) {
        if (isRefusal(error)) store(tournamentId, link, { Visibility: link.Visibility }, options)
        throw error
      }
    },

    /** Whoever has the old link sees nothing any more. */
    async regeneratePreviewToken(link: LiveLink) {
      const { previewToken, previewUrl } = await ask('regenerate-preview-token', accessOf(link))
      return { PreviewToken: String(previewToken ?? ''), PreviewUrl: String(previewUrl ?? '') }
    },
  }
}
export type LiveService = ReturnType<typeof createLiveService>

/** The live service from what home has, too, which does without the services of other screens. */
export const liveServiceOf = ({
  appConfig,
  saveService,
  repositoryFactory,
}: Pick<Collaborators, 'appConfig' | 'saveService'> & {
  repositoryFactory: Pick<RepositoryFactory, 'create' | 'settingsOf'>
}) =>
  createLiveService({
    appConfig,
    saveService,
    settings: repositoryFactory.settingsOf(LIVE_MODULE),
    publication: repositoryFactory.create('publication'),
  })

/*
 * Looks up which version is online for a channel and a target, and starts the making of a release
 * through the desktop shell. Both take their addresses from the update configuration when they are
 * called, and fall back to the channel of this installation. The lookup asks for no permission,
 * while a release has to pass the runtime, the role and the shell, in that order, before anything
 * starts.
 */
import type { Runtime } from '../config'
import { codedError } from '../errors'
import type { PlatformAdapter } from '../platform/platform-adapter'
import { recordOf } from '../records'
import { loadUpdateManifest } from '../updates/manifest'
import type { ReleasePayload } from '../updates/release'
import type { ConfigService } from './config.service'
import type { FeatureAccessService } from './feature-access.service'

interface Collaborators {
  runtime: Runtime
  /**
   * A shell may come without `runRelease`, so it is tested before the call.
   */
  platform: Pick<PlatformAdapter, 'runRelease'>
  configService: Pick<ConfigService, 'getAppConfig' | 'getUpdateConfig'>
  featureAccessService: Pick<FeatureAccessService, 'canPerformAction'>
}

/** For whoever makes the releases: what is published already, and the script that makes the next one. */
export function createReleaseService({ runtime, platform, configService, featureAccessService }: Collaborators) {
  // Asked again at each use, so that no answer is kept from when the service was made.
  const mayPublish = () => featureAccessService.canPerformAction('publishRelease')
  // An empty channel counts as none, and becomes 'dev' too.
  const ownChannel = () => configService.getAppConfig().updateChannel || 'dev'

  return {
    canRun: () => runtime === 'desktop' && mayPublish(),

    async getLatestOnlineVersion({
      channel = ownChannel(),
      target = runtime,
    }: {
      channel?: string
      target?: string
    } = {}) {
      const { updateBaseUrl, manifestUrl: addressFor } = configService.getUpdateConfig()
      if (!updateBaseUrl) throw new Error('No release manifest URL is configured.')
      const manifestUrl = addressFor(target, channel)
      const manifest = await loadUpdateManifest(manifestUrl)
      if (!manifest) throw new Error('Online release manifest is unavailable.')
      const { version, latest, release, appVersion } = manifest
      // The first of the four that is not empty wins: with `version` '' and `latest` '2.1.0', the
      // answer is '2.1.0'.
      const named = [version, latest, recordOf(release).version, appVersion].find(Boolean)
      const latestOnlineVersion = String(named ?? '').trim()
      if (!latestOnlineVersion) throw new Error('Online release manifest does not include a version.')
      return { latestOnlineVersion, channel, target, manifestUrl, manifest }
    },

    async runRelease(payload: Partial<ReleasePayload>) {
      if (runtime !== 'desktop') throw new Error('Release build is available only from the desktop runtime.')
      // The code lets a caller tell a missing right from the other failures, which carry only a
      // message.
      if (!mayPublish()) throw codedError('APP_FORBIDDEN', 'Your role does not allow to publish releases.')
      if (!platform.runRelease) throw new Error('The desktop release bridge is not available in this shell.')
      const { updateBaseUrl, publishUrl } = configService.getUpdateConfig()
      // The payload comes last, so what the caller names replaces the configured value. A key that
      // is present but undefined replaces it as well: leave out what is not chosen.
      return platform.runRelease({ updateBaseUrl, publishUrl, channel: ownChannel(), ...payload })
    },
  }
}
export type ReleaseService = ReturnType<typeof createReleaseService>

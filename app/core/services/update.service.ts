/*
 * Joins three sources into one update state: the record in the repository, the manifest from a
 * configured server and the app's own config. `refresh` fills the shared `record` and `manifest`,
 * and `getState` and `applyUpdate` work from whatever it left there. Before the first refresh, the
 * state therefore rests on config and defaults alone, and an install is handed null as its
 * manifest.
 */
import type { AppConfig, Runtime } from '../config'
import { codedError } from '../errors'
import type { PlatformAdapter } from '../platform/platform-adapter'
import type { UpdateRecord, UpdateRepository } from '../repositories/contracts'
import { createUpdateInstallService, type InstallResult } from '../updates/install.service'
import { loadUpdateManifest, resolved, type UpdateManifest, versionIn } from '../updates/manifest'
import { IDLE } from '../updates/progress'
import { compareVersions } from '../updates/versions'
import type { ConfigService } from './config.service'
import type { SaveService } from './save.service'

interface Collaborators {
  runtime: Runtime
  platform: Pick<PlatformAdapter, 'installDesktopUpdate'>
  updateRepository: UpdateRepository
  configService: Pick<ConfigService, 'getAppConfig' | 'getUpdateConfig'>
  saveService: Pick<SaveService, 'whenIdle' | 'list'>
}

export interface UpdateState extends UpdateRecord {
  channel: string
  hasUpdate: boolean
  manifest: UpdateManifest | null
  target: Runtime
  /** Whether the update server has answered, or only this installation. */
  sourceMode: 'remote' | 'local'
}

/** Knows whether there is a newer version, and installs it. */
export function createUpdateService({
  runtime,
  platform,
  updateRepository,
  configService,
  saveService,
}: Collaborators) {
  const { applyUpdate } = createUpdateInstallService({ runtime, platform, updateRepository })
  let record: UpdateRecord | undefined
  let manifest: UpdateManifest | null = null
  let installing: Promise<InstallResult> | undefined

  // Gives null without a base address or a loaded manifest. The channel is the first non-empty one
  // of the caller's, the config's, the record's and 'stable'; `||` lets an empty string fall
  // through as well.
  async function readManifest(asked?: string | null): Promise<UpdateManifest | null> {
    const { updateBaseUrl, manifestUrl } = configService.getUpdateConfig()
    if (!updateBaseUrl) return null
    const channel = asked || configService.getAppConfig().updateChannel || record?.channelName || 'stable'
    const address = manifestUrl(runtime, channel)
    const loaded = await loadUpdateManifest(address)
    if (!loaded) return null
    // Only addresses that the manifest has become pairs, so a missing one is not added as
    // undefined.
    const addresses = (['packageUrl', 'feedUrl'] as const).flatMap((name) => {
      const given = loaded[name]
      return given ? [[name, resolved(given, updateBaseUrl)]] : []
    })
    // The order counts: what is spread or named later replaces what the server sent under the same
    // name.
    return { ...loaded, ...Object.fromEntries(addresses), target: runtime, channel, manifestUrl: address }
  }

  function getState(): UpdateState {
    const appConfig: Partial<AppConfig> = configService.getAppConfig()
    const currentVersion = appConfig.appVersion || record?.currentVersion || '0.0.0'
    const availableVersion = (manifest && versionIn(manifest)) || record?.availableVersion || null
    // The record overrides the two defaults above it, and the computed fields below override the
    // record. A recorded 1.3.0 on an app that is at 1.3.0 by now compares as 0, so `hasUpdate` is
    // false.
    return {
      channelName: 'stable',
      updatedAt: null,
      ...record,
      currentVersion,
      availableVersion,
      channel: String(manifest?.channel || appConfig.updateChannel || record?.channelName || 'stable'),
      hasUpdate: availableVersion !== null && compareVersions(availableVersion, currentVersion) > 0,
      manifest,
      target: runtime,
      sourceMode: manifest ? 'remote' : 'local',
    }
  }

  async function refresh({ includeRemote = true, channel }: { includeRemote?: boolean; channel?: string | null } = {}) {
    // The record comes first, because `readManifest` may need its channel.
    record = await updateRepository.getUpdateState()
    manifest = includeRemote ? await readManifest(channel) : null
    return getState()
  }

  async function install() {
    // Closing the desktop takes along whatever is not stored yet.
    if (runtime === 'desktop') {
      // The list is looked at only after the wait; anything still in it stops the install.
      await saveService.whenIdle()
      if (saveService.list().length) throw codedError('NOT_SAVED_YET', 'Some changes are not saved yet')
    }
    return applyUpdate(manifest)
  }

  return {
    refresh,
    refreshRemote: (channel?: string | null) => refresh({ channel }),
    getState,

    /** One at a time: whoever asks meanwhile gets the same outcome. */
    applyUpdate() {
      // Cleared after a failure too, so that a later call tries again instead of getting the old
      // outcome.
      installing ??= install().finally(() => {
        installing = undefined
      })
      return installing
    },

    getProgress: async () => (await updateRepository.getUpdateProgress?.()) ?? IDLE,
  }
}
export type UpdateService = ReturnType<typeof createUpdateService>

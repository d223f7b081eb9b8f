/*
 * Installs the package that a manifest offers, on the web through the server and otherwise through
 * the platform. What cannot be done at all comes back as a result with `supported` false, while
 * failures of the server or the platform reach the caller as errors. On the web the server is
 * first asked to fetch the package itself; only if it cannot reach it is the package staged and
 * the server asked again.
 */
import type { Runtime } from '../config'
import { isCoded } from '../errors'
import type { PlatformAdapter } from '../platform/platform-adapter'
import type { UpdateRepository } from '../repositories/contracts'
import { packageIn, type UpdateManifest, versionIn } from './manifest'

/** What became of an installation, with all that server or host said of it. */
export interface InstallResult {
  supported: boolean
  ok?: boolean
  message?: string
  mode?: string
  packageUrl?: string
  staged?: object
  /** The desktop closes, and opens as the new version. */
  willInstall?: boolean
}

const PACKAGE_NAME = 'latest-web.zip'

interface Collaborators {
  runtime: Runtime
  platform: Pick<PlatformAdapter, 'installDesktopUpdate'>
  updateRepository: UpdateRepository
}

const unsupported = (message: string): InstallResult => ({ supported: false, ok: false, message })

/** Installs what a manifest offers, by the road that the edition has. */
export function createUpdateInstallService({ runtime, platform, updateRepository }: Collaborators) {
  async function updateServer(manifest: UpdateManifest, packageUrl: string): Promise<InstallResult> {
    // Both are called apart from the repository, so neither may rely on `this`.
    const { stageWebUpdate, applyWebUpdate } = updateRepository
    if (!stageWebUpdate || !applyWebUpdate) return unsupported('Web update repository is not available.')
    // The address is set anew, trimmed, since `packageIn` may have found it under `url` or
    // `feedUrl`.
    const offered = { ...manifest, packageUrl }
    try {
      const answer = await applyWebUpdate(offered)
      const message = 'Web update package downloaded and applied by the server.'
      // `answer` comes last, so its own `message` or `ok` replaces what stands here.
      return { supported: true, mode: 'web-server-download', packageUrl, message, ...answer }
    } catch (error) {
      // Any other failure would meet the package whichever way it came.
      if (!isCoded(error, 'UPD_DOWNLOAD_UNREACHABLE')) throw error
    }
    // Staging has to end before the second try, which sends the same offer as the first.
    const staged = await stageWebUpdate({ packageUrl, version: versionIn(manifest), filename: PACKAGE_NAME })
    const answer = await applyWebUpdate(offered)
    const message = 'Web update package staged locally and applied.'
    return { supported: true, mode: 'web-browser-staged', packageUrl, staged, message, ...answer }
  }

  return {
    runtime,

    async applyUpdate(manifest: UpdateManifest | null): Promise<InstallResult> {
      const packageUrl = manifest && packageIn(manifest)
      if (!packageUrl) return unsupported('No update package is available for installation.')
      if (runtime === 'web') return updateServer(manifest, packageUrl)
      if (!platform.installDesktopUpdate) return unsupported('Desktop update bridge is not available.')
      return platform.installDesktopUpdate(manifest)
    },
  }
}

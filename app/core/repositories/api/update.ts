/*
 * Reports the installed version and passes updates to the server. Staging downloads the package in
 * the browser and uploads it in a form; applying sends only the addresses, checksum and version
 * from the manifest. Progress can be asked for at any time.
 */
import type { AppConfig } from '../../config'
import { codedError, messageOf } from '../../errors'
import type { ApiClient } from '../../http/api-client'
import { dataOf } from '../../http/http-client'
import { type UpdateManifest, versionIn } from '../../updates/manifest'
import { IDLE, type UpdateProgress } from '../../updates/progress'
import type { UpdateRepository } from '../contracts'

/** Not to be taken for a lost connection to the own server, which might go on by itself. */
const unreachable = (error: unknown): never => {
  // As this never returns, a `catch` with it leaves the type of the awaited value as it was.
  throw codedError('UPD_DOWNLOAD_UNREACHABLE', `Could not download the update package: ${messageOf(error)}`)
}

/** The server updates itself; a browser that reaches the update server can bring the package to it. */
export const createUpdateApiRepository = ({
  appConfig,
  apiClient,
}: {
  appConfig: Partial<AppConfig>
  apiClient: ApiClient
}): UpdateRepository => ({
  getUpdateState: async () => ({
    currentVersion: appConfig.appVersion || '0.0.0',
    availableVersion: null,
    channelName: appConfig.updateChannel || 'stable',
    updatedAt: null,
  }),

  async stageWebUpdate({ packageUrl, version, filename = 'latest-web.zip' }) {
    if (!packageUrl) throw new Error('No update package URL is available for staging.')
    // No cookies go to the package's host, and no cached copy is used. fetch rejects only when no
    // answer comes, so an HTTP error such as 404 needs the check of `ok` below.
    const answer = await fetch(packageUrl, { credentials: 'omit', cache: 'no-store' }).catch(unreachable)
    if (!answer.ok) throw new Error(`HTTP ${answer.status}: ${packageUrl}`)
    // The connection can still break after the headers have arrived, which counts as unreachable
    // too.
    const file = await answer.blob().catch(unreachable)
    if (!file.size) throw new Error('Downloaded web update package is empty.')
    const form = new FormData()
    form.set('file', file, filename)
    if (version) form.set('version', version)
    form.set('packageUrl', packageUrl)
    return dataOf(apiClient.post<object>('/update/stage', form))
  },

  applyWebUpdate(manifest: UpdateManifest) {
    const { updateUrl = null, manifestUrl = null, packageUrl, feedUrl, sha256 = null } = manifest
    const version = versionIn(manifest) ?? null
    // Missing values become null, because JSON would drop undefined fields. The feed's address
    // stands in for a missing package address.
    const asked = { updateUrl, manifestUrl, packageUrl: packageUrl ?? feedUrl ?? null, sha256, version }
    return dataOf(apiClient.post<{ ok: boolean }>('/update/apply', { ...asked, target: 'marwen' }))
  },

  // An empty answer and a failed request both count as idle, so somebody who polls needs no error
  // handling.
  getUpdateProgress: () =>
    dataOf(apiClient.get<UpdateProgress>('/update/progress')).then(
      (progress) => progress ?? IDLE,
      () => IDLE,
    ),
})

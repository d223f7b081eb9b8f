/*
 * Keeps one status for the desktop update and moves it through checking, downloading and
 * installing. `install` compares versions before it needs a feed, then has `updaterFor` admit the
 * feed and supply an updater, and compares again with what that updater finds. Each step goes
 * through `change`, so `getStatus` can follow an update that is still running. Failures after the
 * feed is admitted end in the error phase and are also thrown to the caller.
 */
import { codedError, messageOf } from '../../core/errors'
import { type Fields, recordOf } from '../../core/records'
import type { DesktopUpdateStatus } from '../../core/updates/desktop-status'
import { isTrusted, versionIn } from '../../core/updates/manifest'
import { compareVersions } from '../../core/updates/versions'
import type { Updater } from '../shell/updater'

const READY = 'Desktop updater is ready.'
const UP_TO_DATE = 'Desktop application is already up to date.'
const NOT_INSTALLED = 'Desktop auto-update is available only in installed packaged builds.'

/** The folder of a file; an address that names a folder stays as it is. */
function folderOf(address: string) {
  // Text that is no URL is cut as it stands: `desktop/latest.json` gives `desktop/`, and without a
  // slash nothing is left.
  if (!URL.canParse(address)) return address.slice(0, address.lastIndexOf('/') + 1)
  const url = new URL(address)
  // Cutting only the path keeps a query: `/a/b.zip?x=1` becomes `/a/?x=1`.
  url.pathname = url.pathname.slice(0, url.pathname.lastIndexOf('/') + 1)
  return url.href
}

/** Where a manifest says that the desktop's versions are; empty where it does not. */
export function getFeedBaseUrl(manifest: Fields): string {
  // The order is the preference: the package address counts only where the feed address is missing
  // or blank.
  const [address = ''] = [manifest.feedUrl, manifest.packageUrl]
    .map((value) => String(value ?? '').trim())
    .filter(Boolean)
  return folderOf(address)
}

interface Collaborators {
  isInstalled: boolean
  currentVersion: string
  /** The only place from which versions are taken, whatever a page says. */
  updateBaseUrl: string
  createUpdater: (feed: string) => Updater
  /** Why the last update was taken back, if it was. */
  failure?: string
}

/** Updates the desktop edition when its page asks for that. */
export function createDesktopUpdateService(collaborators: Collaborators) {
  const { isInstalled, currentVersion, updateBaseUrl, createUpdater, failure } = collaborators
  let updater: Updater | undefined
  // A failure handed in is spread last, so its phase and message replace the initial ones.
  let status: DesktopUpdateStatus = {
    supported: isInstalled,
    mode: 'exchange',
    phase: isInstalled ? 'idle' : 'disabled',
    currentVersion,
    availableVersion: null,
    downloadedVersion: null,
    progressPercent: 0,
    updateAvailable: false,
    updateDownloaded: false,
    message: isInstalled ? READY : NOT_INSTALLED,
    ...(failure && { phase: 'error', message: failure }),
  }
  // Fields that are not named keep their values, which is how `feedBaseUrl` outlasts later steps.
  // Callers get a copy, so they cannot alter the status kept here.
  const change = (changes: Partial<DesktopUpdateStatus>) => {
    status = { ...status, ...changes }
    return { ...status }
  }
  const upToDate = (availableVersion: string | null) =>
    change({
      phase: 'idle',
      availableVersion,
      updateAvailable: false,
      updateDownloaded: false,
      progressPercent: 100,
      ok: true,
      upToDate: true,
      message: UP_TO_DATE,
    })

  function updaterFor(feed: string) {
    if (!feed) throw new Error('No desktop update feed URL is available.')
    // Both addresses must parse before `new URL` sees them, as it throws otherwise. `host`
    // includes the port, so another port is another host.
    const isOurs =
      URL.canParse(updateBaseUrl) && URL.canParse(feed) && new URL(feed).host === new URL(updateBaseUrl).host
    if (!isOurs || !isTrusted(feed)) throw codedError('UPD_FORBIDDEN_HOST', 'Package host is not allowed')
    // The updater is kept for as long as the feed stays the same; another feed gets a new one.
    if (!updater || status.feedBaseUrl !== feed) {
      updater = createUpdater(feed)
      change({ feedBaseUrl: feed, phase: 'idle', message: READY })
    }
    return updater
  }

  function onProgress(percent: number) {
    // NaN would pass through `Math.min` and `Math.max`, so whatever is not finite counts as 0;
    // 101.7 becomes 100.
    const progressPercent = Number.isFinite(percent) ? Math.min(100, Math.max(0, percent)) : 0
    const message = `Downloading desktop update… ${Math.round(progressPercent)}%`
    change({ phase: 'downloading', progressPercent, message })
  }

  async function install(manifest: Fields) {
    const wanted = versionIn(manifest)
    if (wanted && compareVersions(wanted, currentVersion) <= 0) return upToDate(wanted)
    // This stands outside the `try`: a refused feed is thrown without putting the status into the
    // error phase.
    const found = updaterFor(getFeedBaseUrl(manifest))
    try {
      change({ phase: 'checking', progressPercent: 0, message: 'Checking desktop updates…' })
      // The updater's version goes before the manifest's, which only fills in where the check
      // names none. With neither, the answer is up to date with a null version.
      const version = (await found.check()).version || wanted || null
      if (!version || compareVersions(version, currentVersion) <= 0) return upToDate(version)
      change({
        phase: 'downloading',
        availableVersion: version,
        updateAvailable: true,
        updateDownloaded: false,
        progressPercent: 0,
        message: `Downloading desktop update ${version}…`,
      })
      await found.download(onProgress)
      // The answer is taken before the updater is told to quit, so the status already says
      // installing by then.
      const answer = change({
        phase: 'installing',
        availableVersion: version,
        downloadedVersion: version,
        updateAvailable: true,
        updateDownloaded: true,
        progressPercent: 100,
        ok: true,
        willInstall: true,
        message: `Installing desktop update ${version}…`,
      })
      found.quitAndInstall()
      return answer
    } catch (error) {
      // The updater is kept after a failure, and the next `install` starts again from checking.
      change({ phase: 'error', progressPercent: 0, message: messageOf(error) || 'Desktop update failed.' })
      throw error
    }
  }

  return {
    getStatus: async () => ({ ...status }),
    install: async (manifest?: unknown) =>
      isInstalled ? install(recordOf(manifest)) : change({ phase: 'disabled', ok: false, message: NOT_INSTALLED }),
  }
}
export type DesktopUpdateService = ReturnType<typeof createDesktopUpdateService>

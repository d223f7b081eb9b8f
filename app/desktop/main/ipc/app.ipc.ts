/*
 * Answers questions about the running release and the data folder, hands links to the system and
 * lends out fetchFile. getInfo joins what describeRelease gathers from the release's description,
 * the environment and the process with two values from the host. The browser's version is asked
 * for at each call, since the window opens only after this registration.
 */
import { release as osRelease } from 'node:os'
import { fetchFile } from '../../../core/node/fetch-file'
import { readRelease } from '../../../core/node/release'
import type { HostInfo } from '../../../core/platform/desktop-api'
import { openLink } from '../../shell/open-link'
import type { BridgeHost } from '../bridge-host'

const APP_NAME = 'Marwen'
/**
 * URL.protocol keeps its colon, so the entries need theirs.
 */
const OPENED = ['http:', 'https:', 'mailto:']

interface AppIpcOptions {
  /** Holds the release's description, where that is not the running one's. */
  releaseFolder?: string
  dataFolder: string
  updateBaseUrl: string
  /** The browser that shows the window, null where the host opened none. */
  browserVersion(): string | null
}

export function registerAppIpc(
  host: BridgeHost,
  { releaseFolder, dataFolder, updateBaseUrl, browserVersion }: AppIpcOptions,
) {
  host.register('app', () => ({
    getInfo: async () => ({ ...describeRelease(releaseFolder), updateBaseUrl, browserVersion: browserVersion() }),
    getDataPath: async () => dataFolder,
    async openExternal(url) {
      // canParse comes first because new URL throws on text such as an empty string or a bare
      // path.
      if (!URL.canParse(url) || !OPENED.includes(new URL(url).protocol)) {
        throw new Error(`Only web and mail addresses can be opened, not "${url}"`)
      }
      await openLink(url)
      return { ok: true, url }
    },
    fetchFile,
  }))
}

function describeRelease(folder?: string): Omit<HostInfo, 'browserVersion' | 'updateBaseUrl'> {
  const release = readRelease(folder)
  // Gives the first source that is neither missing nor empty. Each use ends with a text that is
  // never empty, so "undefined" cannot come out: without a version, 0.0.0 is taken, and a missing
  // title becomes Marwen 0.0.0.
  const text = (...sources: unknown[]) => String(sources.find(Boolean))
  const appName = text(release.appName, APP_NAME)
  const appVersion = text(release.version, '0.0.0')
  const { MARWEN_BUILD_CHANNEL, MARWEN_UPDATE_CHANNEL } = process.env
  const buildChannel = text(release.buildChannel, MARWEN_BUILD_CHANNEL, MARWEN_UPDATE_CHANNEL, 'dev')
  return {
    appName,
    appVersion,
    runtime: 'desktop',
    platform: process.platform,
    arch: process.arch,
    nodeVersion: process.versions.node,
    v8Version: process.versions.v8,
    osVersion: osRelease(),
    buildChannel,
    updateChannel: buildChannel,
    buildDate: release.buildDate ? String(release.buildDate) : null,
    releaseTitle: text(release.title, `${APP_NAME} ${appVersion}`),
    releaseNotes: Array.isArray(release.notes) ? release.notes : [],
    environmentName: release.environmentName ? String(release.environmentName) : null,
    releaseSource: text(release.source, 'desktop-runtime'),
  }
}

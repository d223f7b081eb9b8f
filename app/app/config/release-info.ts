import type { ReleaseInfo, Runtime } from '../../core/config'
import { isRecord, recordOf } from '../../core/records'

declare global {
  interface Window {
    /** A hosting page may say which release it serves. */
    MARWEN_RELEASE_INFO?: unknown
  }
}

export const DEFAULT_RELEASE_INFO: Readonly<ReleaseInfo> = Object.freeze(normalizeReleaseInfo({ title: 'Marwen' }))

/** The server answers for the release that it runs: a page that its build named would ask for an update for ever. */
const RELEASE_FILE = './release-info.json'

/** Fills in a release record from whatever a file, a host or a page gave. */
export function normalizeReleaseInfo(value: unknown): ReleaseInfo {
  const given = recordOf(value)
  const appName = String(given.appName || 'Marwen')
  const version = String(given.version || given.appVersion || '0.0.0')
  return {
    appName,
    version,
    buildChannel: String(given.buildChannel || given.channel || given.updateChannel || 'dev'),
    buildDate: (given.buildDate as string) || null,
    title: String(given.title || `${appName} ${version}`),
    notes: Array.isArray(given.notes) ? given.notes : [],
    environmentName: String(given.environmentName || 'release'),
    source: String(given.source || 'default'),
  }
}

async function askHost(): Promise<ReleaseInfo> {
  const info = await window.desktopAPI!.app.getInfo()
  const release = normalizeReleaseInfo({
    appName: info.appName,
    version: info.appVersion,
    buildChannel: info.buildChannel || info.updateChannel,
    buildDate: info.buildDate,
    title: info.releaseTitle,
    notes: info.releaseNotes,
    environmentName: info.environmentName,
    source: 'desktop-runtime',
  })
  return { ...release, updateBaseUrl: info.updateBaseUrl }
}

async function readFile(): Promise<ReleaseInfo> {
  const answer = await fetch(RELEASE_FILE, { cache: 'no-store' })
  if (!answer.ok) throw new Error(`HTTP ${answer.status}: ${RELEASE_FILE}`)
  return normalizeReleaseInfo(await answer.json())
}

/** Which release runs here, from the first source that knows; start-up never fails over it. */
export async function loadBundledReleaseInfo({ runtime = 'web' }: { runtime?: Runtime } = {}): Promise<ReleaseInfo> {
  const page = window.MARWEN_RELEASE_INFO
  if (isRecord(page)) return normalizeReleaseInfo({ ...page, source: 'global' })
  const sources = runtime === 'desktop' ? [askHost, readFile] : [readFile]
  for (const read of sources) {
    try {
      return await read()
    } catch {
      // The next source serves instead, and the record's `source` tells which one did.
    }
  }
  return { ...DEFAULT_RELEASE_INFO }
}

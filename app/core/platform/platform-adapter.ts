import type { AppConfig, Runtime } from '../config'
import type { Vault } from '../engine/settings/link-codes'
import type { Fields } from '../records'
import type { DesktopUpdateStatus } from '../updates/desktop-status'
import type { ReleasePayload, ReleaseResult } from '../updates/release'
import type {
  DatabaseHealth,
  HostBackups,
  HostInfo,
  OpenDialogOptions,
  OpenDialogResult,
  RemoteLink,
  SaveDialogOptions,
  SaveDialogResult,
} from './desktop-api'

/** What a browser can tell about itself. */
interface PageInfo {
  appName: string
  appVersion: string
  runtime: 'web'
  platform: string
  userAgent: string
  updateChannel: string
}

/** What lies outside the page, the same to ask on both editions. */
export interface PlatformAdapter {
  mode: Runtime
  getAppInfo(): Promise<HostInfo | PageInfo>
  getDataPath(): Promise<string>
  getDatabaseHealth(): Promise<DatabaseHealth>
  /** Null where the system has no such dialog: the page then uses its own file inputs and downloads. */
  openFileDialog(options?: OpenDialogOptions): Promise<OpenDialogResult | null>
  saveFileDialog(options?: SaveDialogOptions): Promise<SaveDialogResult | null>
  openExternal(url: string): Promise<{ ok: true; url: string }>
  /** On the desktop, which its host can exchange for a newer version. */
  getDesktopUpdateStatus?(): Promise<DesktopUpdateStatus>
  installDesktopUpdate?(manifest: Fields): Promise<DesktopUpdateStatus>
  /** On a desktop in development, which makes the releases. */
  runRelease?(payload: Partial<ReleasePayload>): Promise<ReleaseResult>
  /** On the desktop, whose host makes copies of its database. */
  backups?: HostBackups
  /** On the desktop, whose host keeps the key. */
  vault?: Vault
  /** On a desktop whose host can link it to a web edition. */
  remote?: RemoteLink
}

export const createPlatformAdapter = ({ runtime, appConfig }: { runtime: Runtime; appConfig: AppConfig }) =>
  runtime === 'desktop' ? createDesktopPlatformAdapter() : createWebPlatformAdapter(appConfig)

function createDesktopPlatformAdapter(): PlatformAdapter {
  const bridge = () => window.desktopAPI!
  return {
    mode: 'desktop',
    getAppInfo: async () => bridge().app.getInfo(),
    getDataPath: async () => bridge().app.getDataPath(),
    getDatabaseHealth: async () => bridge().db.health(),
    openFileDialog: async (options = {}) => bridge().files.openDialog(options),
    saveFileDialog: async (options = {}) => bridge().files.saveDialog(options),
    openExternal: async (url) => bridge().app.openExternal(url),
    getDesktopUpdateStatus: async () => bridge().updates.getStatus(),
    installDesktopUpdate: async (manifest) => bridge().updates.install(manifest),
    runRelease: window.desktopAPI?.release?.run,
    backups: window.desktopAPI?.backup,
    vault: window.desktopAPI?.vault,
    remote: window.desktopAPI?.remote,
  }
}

export function createWebPlatformAdapter(appConfig: AppConfig): PlatformAdapter {
  return {
    mode: 'web',
    getAppInfo: async () => ({
      appName: appConfig.appName,
      appVersion: appConfig.appVersion,
      runtime: 'web',
      platform: navigator.platform || 'web',
      userAgent: navigator.userAgent,
      updateChannel: appConfig.updateChannel || 'dev',
    }),
    getDataPath: async () => location.origin,
    getDatabaseHealth: async () => ({
      initialized: true,
      engine: 'browser-storage',
      dbPath: location.origin,
      journalMode: 'n/a',
      foreignKeys: 'n/a',
    }),
    openFileDialog: async () => null,
    saveFileDialog: async () => null,
    async openExternal(url) {
      window.open(url, '_blank', 'noopener,noreferrer')
      return { ok: true, url }
    },
  }
}

/** What the desktop's host tells of updates. */
export interface DesktopUpdateStatus {
  /** Only what `npm start` runs can be exchanged. */
  supported: boolean
  mode: 'exchange'
  phase: 'idle' | 'checking' | 'available' | 'downloading' | 'downloaded' | 'installing' | 'error' | 'disabled'
  currentVersion: string
  availableVersion: string | null
  downloadedVersion: string | null
  /** 0 to 100. */
  progressPercent: number
  updateAvailable: boolean
  updateDownloaded: boolean
  message: string
  /** The folder that told of the last version. */
  feedBaseUrl?: string
  ok?: boolean
  upToDate?: boolean
  willInstall?: boolean
}

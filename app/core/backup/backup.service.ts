/*
 * Makes, lists, restores, checks and deletes backups and recovery kits by handing each call to one
 * of two keepers: the desktop host behind `window.desktopAPI.backup`, or HTTP calls that bear the
 * host's method names. `runtime` decides between them, so callers use the same methods in both
 * places. Settings go through the settings service and are completed whenever they are read. The
 * startup run ties these together: it reads the settings, makes a copy, perhaps a kit, and prunes
 * last.
 */
import type { Runtime } from '../config'
import { messageOf, notFound } from '../errors'
import type { ApiClient } from '../http/api-client'
import { dataOf } from '../http/http-client'
import type { HostBackups } from '../platform/desktop-api'
import type { SyncCoordinator } from '../repositories/linked/sync-coordinator'
import type { SettingsService } from '../services/settings.service'
import { BACKUP_REASONS, type BackupSettings } from './backup.constants'
import { BACKUP_SETTINGS_KEY, backupSettingsOf, copiesAtStart } from './backup.settings'
import type { BackupEntry, BackupRequest, KitEntry, KitManifest, Validation } from './manifest'
import { openRecoveryPage } from './recovery-page'

interface Collaborators {
  runtime: Runtime
  apiClient: ApiClient
  settingsService: Pick<SettingsService, 'get' | 'set'>
  /** On the desktop, how many changes the web does not have yet: a copy that comes back lacks them. */
  syncCoordinator?: Pick<SyncCoordinator, 'countWaiting'> | null
}

interface CopyName {
  backupId: string
  tournamentCode?: string
}
type Listed = Pick<BackupRequest, 'tournamentCode'>

/**
 * Looked up at the moment of a call, so that the service can be built without a host; a call that
 * needs one then throws.
 */
const onDesktop = () => {
  const host = window.desktopAPI?.backup
  if (!host) throw new Error('Backup IPC not available. Are you running on desktop?')
  return host
}

/** What the host offers, asked of the web's server. */
function onServer(apiClient: ApiClient) {
  // The code "A&B" gives `?tournamentCode=A%26B`; without a code there is no query at all.
  const query = ({ tournamentCode }: Listed) =>
    tournamentCode ? `?tournamentCode=${encodeURIComponent(tournamentCode)}` : ''
  // The id alone names a copy here: the tournament code of a `CopyName` is not sent. Encoding
  // keeps an id in one segment of the path, "a/b" as `a%2Fb`.
  const pathOf = ({ backupId }: CopyName) => `/backups/${encodeURIComponent(backupId)}`
  return {
    create: (request: BackupRequest) => dataOf(apiClient.post<{ ok: true }>('/backups', request)),
    list: (listed: Listed) => dataOf(apiClient.get<BackupEntry[]>(`/backups${query(listed)}`)),
    restore: (copy: CopyName) =>
      dataOf(apiClient.post<{ ok: true; restoredFrom: string }>(`${pathOf(copy)}/restore`, {})),
    delete: (copy: CopyName) => dataOf(apiClient.delete<{ ok: true; deleted: string }>(pathOf(copy))),
    validate: (copy: CopyName) => dataOf(apiClient.post<Validation>(`${pathOf(copy)}/validate`, {})),
    // The server prunes what it makes by itself.
    cleanup: async () => ({ deleted: 0 }),
    createRecoveryKit: (request: BackupRequest) =>
      dataOf(
        apiClient.post<{ ok: true; kitPath: string; kitFilename: string; manifest: KitManifest }>(
          '/recovery-kits',
          request,
        ),
      ),
    listRecoveryKits: (listed: Listed) => dataOf(apiClient.get<KitEntry[]>(`/recovery-kits${query(listed)}`)),
    async downloadKit({ kitFilename = '' }: { kitFilename?: string }) {
      // A refusal would stand in the place of the page.
      const kits = await dataOf(apiClient.get<KitEntry[]>('/recovery-kits'))
      // The name has to equal that of a listed kit; the list is asked for without a tournament
      // code, because the caller gives none.
      if (!kits.some(({ filename }) => filename === kitFilename))
        throw notFound(`Recovery kit not found: ${kitFilename}`)
      // The answer only says that the browser was sent to the address, not that the file has
      // arrived.
      location.assign(apiClient.buildUrl(`/recovery-kits?${new URLSearchParams({ kit: kitFilename, download: '1' })}`))
      return { ok: true as const }
    },
  } satisfies Partial<Record<keyof HostBackups, unknown>>
}

/** Copies of the competitions and recovery kits: on the desktop the host makes them, on the web the server. */
export function createBackupService({ runtime, apiClient, settingsService, syncCoordinator }: Collaborators) {
  const server = onServer(apiClient)
  // A function rather than a value, called within async methods: a missing host reaches the caller
  // as a rejected promise.
  const keeper = () => (runtime === 'desktop' ? onDesktop() : server)

  const getBackupSettings = async () => backupSettingsOf(await settingsService.get(BACKUP_SETTINGS_KEY))

  const service = {
    // Without a coordinator the answer is 0, the same as when nothing waits.
    countUnsent: async () => (await syncCoordinator?.countWaiting()) ?? 0,

    getBackupSettings,
    async setBackupSettings(patch: Partial<BackupSettings>) {
      // Writes the complete record, defaults included, so a patch of `{ keepLast: 5 }` leaves the
      // other settings as they were. `keepLast` is stored as given and brought between 1 and 100
      // when it is read.
      await settingsService.set(BACKUP_SETTINGS_KEY, { ...(await getBackupSettings()), ...patch })
    },

    // Taking the reason out first lets an explicit `undefined` become `MANUAL` too; a plain spread
    // over a default would put the `undefined` back.
    createBackup: async ({ reason = BACKUP_REASONS.MANUAL, ...request }: BackupRequest = {}) =>
      keeper().create({ reason, ...request }),
    listBackups: async (listed: Listed = {}): Promise<BackupEntry[]> => keeper().list(listed),
    restoreBackup: async (copy: CopyName) => keeper().restore(copy),
    deleteBackup: async (copy: CopyName) => keeper().delete(copy),
    validateBackup: async (copy: CopyName) => keeper().validate(copy),
    cleanupOldBackups: async (query: Listed & { keepLast?: number } = {}) => keeper().cleanup(query),
    createRecoveryKit: async (request: BackupRequest = {}) => keeper().createRecoveryKit(request),
    listRecoveryKits: async (listed: Listed = {}): Promise<KitEntry[]> => keeper().listRecoveryKits(listed),

    /** Lets the user save a kit as a file. */
    downloadKit: async (kit: { filePath?: string; kitPath?: string; filename?: string; kitFilename?: string }) =>
      keeper().downloadKit({
        kitPath: kit.filePath ?? kit.kitPath ?? '',
        kitFilename: kit.filename ?? kit.kitFilename,
      }),

    openRecoveryApp: async () => openRecoveryPage(),

    /** Runs beside the first screens, which it neither holds up nor disturbs. Answers what went wrong, if anything. */
    async runStartupBackupIfEnabled(request: Omit<BackupRequest, 'reason'> = {}) {
      try {
        const settings = await getBackupSettings()
        if (!copiesAtStart(settings)) return
        const { createRecoveryKit, keepLast } = settings
        // The reason comes after the spread, so it wins over one that the request may carry in
        // spite of its type.
        const automatic = { ...request, reason: BACKUP_REASONS.AUTO_STARTUP }
        await service.createBackup(automatic)
        if (createRecoveryKit) await service.createRecoveryKit(automatic)
        // Comes last on purpose: if the copy or the kit fails, the `catch` is reached first and no
        // older copy is pruned.
        await service.cleanupOldBackups({ tournamentCode: request.tournamentCode, keepLast })
      } catch (error) {
        console.error('[backup] Startup backup failed:', messageOf(error))
        // Returned, not thrown, so a caller that ignores the promise gets no unhandled rejection.
        // `undefined` means either success or that startup copies are switched off.
        return error
      }
    },
  }
  return service
}
export type BackupService = ReturnType<typeof createBackupService>

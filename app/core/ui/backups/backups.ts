import { BACKUP_REASONS, type BackupSettings, codeKey, GLOBAL_CODE } from '../../backup/backup.constants'
import type { BackupEntry } from '../../backup/manifest'
import { forgetRestored } from '../lock/lock-state'
import { openConfirmDialog } from '../modal/dialogs'
import type { Services } from '../services'
import { backupReason, formatBackupDate, formatBackupSize } from './backup-labels'

interface BackupItem {
  id: string
  createdAt: string
  label: string
  sizeLabel: string
  reason: string
  /** Nobody has pressed a button for it. */
  isAutomatic: boolean
  tournamentCode: string
  /** Holds every competition. */
  isOfAll: boolean
}

/** The copies of a competition, as far as they are read. */
export interface BackupRecord {
  loading: boolean
  /** The code of the competition whose copies were read last, also in vain; an empty one stands for all copies. */
  loadedFor?: string
  items: BackupItem[]
  settings?: BackupSettings
  error: string
  /** Whether each copy holds every competition, as on the desktop. */
  holdsAll?: boolean
  /** What is being done with the copies: it goes on when nobody looks any more. */
  work?: 'copying' | 'restoring' | 'deleting'
}

export const noBackups = (): BackupRecord => ({ loading: false, items: [], error: '' })

/** Copies and whatever shows them: a dialog, or the competition's own screen. */
export interface HubBackups {
  services: Pick<Services, 'backupService' | 'saveService' | 'i18n' | 'toastService' | 'runtime' | 'router'>
  /** Without one, the copies of all competitions are meant, also of those that were deleted. */
  tournament?: { id: number; code: string }
  backup: BackupRecord
  draw(): void
  /** Reads the competition anew once it was restored. */
  reload(): unknown
}

function itemOf(entry: BackupEntry, code: string, { services: { i18n }, backup }: HubBackups): BackupItem {
  const { id, createdAt, size, reason, tournamentCode } = entry
  return {
    id,
    createdAt,
    label: formatBackupDate(createdAt, i18n.getLocale()),
    sizeLabel: formatBackupSize(size, i18n.getLocale()),
    reason: backupReason(reason, i18n),
    isAutomatic: reason !== BACKUP_REASONS.MANUAL,
    tournamentCode: tournamentCode || code,
    isOfAll: backup.holdsAll === true || tournamentCode === GLOBAL_CODE,
  }
}

/** Lists the copies, unless they are known or being read already: all of them where each holds every competition. */
export async function loadHubBackups(hub: HubBackups, { force = false } = {}) {
  const { backup, tournament, draw } = hub
  const { backupService, i18n, runtime } = hub.services
  const { code } = tournament ?? { code: '' }
  if ((tournament && !code) || backup.loading || (!force && backup.loadedFor === code)) return
  backup.holdsAll = runtime === 'desktop'
  const listed = backup.holdsAll ? '' : code
  backup.loading = true
  backup.error = ''
  draw()
  try {
    const [settings, entries] = await Promise.all([
      backupService.getBackupSettings(),
      backupService.listBackups({ tournamentCode: listed }),
    ])
    backup.settings = settings
    backup.items = entries
      .filter(({ tournamentCode }) => !listed || !tournamentCode || codeKey(tournamentCode) === codeKey(listed))
      .sort((a, b) => Number(a.createdAt < b.createdAt) - Number(a.createdAt > b.createdAt))
      .map((entry) => itemOf(entry, code, hub))
  } catch {
    backup.items = []
    backup.error = i18n.t('tournament.backup.unavailable', 'Backups are not available here.')
  }
  backup.loading = false
  backup.loadedFor = code
  draw()
}

/** Works on the copies, one thing after the other, and lists them anew. */
async function working(hub: HubBackups, work: BackupRecord['work'], run: () => Promise<void>) {
  const { backup, draw, services } = hub
  backup.work = work
  draw()
  try {
    await run()
  } catch (error) {
    services.toastService.error(error as Error)
  } finally {
    backup.work = undefined
    await loadHubBackups(hub, { force: true })
  }
}

export function makeHubBackup(hub: HubBackups) {
  const { backupService, i18n, toastService } = hub.services
  const { code: tournamentCode, id: tournamentId } = hub.tournament ?? {}
  return working(hub, 'copying', async () => {
    await backupService.createBackup({ reason: BACKUP_REASONS.MANUAL, tournamentCode, tournamentId })
    toastService.success(i18n.t('tournament.backup.done', 'Backup made.'))
  })
}

async function askToRestore({ services }: HubBackups, { label: date, isOfAll, tournamentCode: code }: BackupItem) {
  const { i18n, backupService } = services
  const { t } = i18n
  const count = await backupService.countUnsent()
  const unsent = t(
    'tournament.backup.restoreUnsent',
    { count },
    '{count} change(s) are not on the Marwen web yet: those made since this copy will never get there.',
  )
  const question = isOfAll
    ? t(
        'tournament.backup.restoreAllMessage',
        { date },
        'All tournaments go back to their state of {date}. A safety copy of the current state is made first.',
      )
    : t(
        'tournament.backup.restoreMessage',
        { date, code },
        'The tournament {code} goes back to its state of {date}. A safety copy of the current state is made first.',
      )
  return openConfirmDialog({
    i18n,
    danger: true,
    title: t('tournament.backup.restoreTitle', 'Restore this backup?'),
    message: count ? `${question} ${unsent}` : question,
    confirmLabel: t('tournament.backup.restore', 'Restore'),
  })
}

export async function restoreHubBackup(backupId: string, hub: HubBackups) {
  const { backupService, saveService, i18n, toastService, router } = hub.services
  const item = hub.backup.items.find(({ id }) => id === backupId)
  if (!item || !(await askToRestore(hub, item))) return
  await working(hub, 'restoring', async () => {
    // What still waits was changed in what the copy replaces.
    saveService.drop()
    await saveService.whenIdle()
    await backupService.restoreBackup({ backupId, tournamentCode: item.tournamentCode })
    forgetRestored()
    toastService.success(
      i18n.t('settings.backup.feedback.restored', 'Backup restored. A safety backup was created first.'),
    )
    await hub.reload()
    // Until it stands there anew, nobody works on the screen that will go.
    await router.refreshCurrentRoute()
  })
}

/** Deletes a copy, which may be the only one to go back to. */
export async function deleteHubBackup(backupId: string, hub: HubBackups) {
  const { backupService, i18n, toastService } = hub.services
  const { t } = i18n
  const item = hub.backup.items.find(({ id }) => id === backupId)
  if (!item) return
  const { label: date, tournamentCode: code } = item
  const isAgreed = await openConfirmDialog({
    i18n,
    danger: true,
    title: t('settings.backup.deleteTitle', 'Delete this backup?'),
    message: item.isOfAll
      ? t(
          'settings.backup.deleteAllMessage',
          { date },
          'Nobody can go back to the state of all tournaments of {date} any more.',
        )
      : t(
          'settings.backup.deleteMessage',
          { date, code },
          'Nobody can go back to the state of {code} of {date} any more.',
        ),
    confirmLabel: t('common.delete', 'Delete'),
  })
  if (!isAgreed) return
  await working(hub, 'deleting', async () => {
    await backupService.deleteBackup({ backupId, tournamentCode: code })
    toastService.success(t('settings.backup.feedback.deleted', 'Backup deleted.'))
  })
}

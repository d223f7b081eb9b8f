import { BACKUP_REASONS } from '../../backup/backup.constants'
import type { Translator } from '../../i18n/i18n'
/** A copy's moment as people read it; a text that is none stays as it is. */
export function formatBackupDate(value: unknown, locale: string): string {
  const date = new Date(String(value ?? ''))
  if (Number.isNaN(date.getTime())) return String(value ?? '')
  try {
    return date.toLocaleString(locale, { dateStyle: 'medium', timeStyle: 'short' })
  } catch {
    return date.toISOString().slice(0, 16).replace('T', ' ')
  }
}

/** Why a copy was made, as people say it. */
export function backupReason(reason: string, { t }: Translator): string {
  const texts: Record<string, string> = {
    [BACKUP_REASONS.AUTO_STARTUP]: t('tournament.backup.reason.startup', 'At start-up'),
    [BACKUP_REASONS.MANUAL]: t('tournament.backup.reason.manual', 'Made by hand'),
    [BACKUP_REASONS.BEFORE_DELETE]: t('tournament.backup.reason.beforeDelete', 'Before a tournament was deleted'),
    [BACKUP_REASONS.BEFORE_IMPORT]: t('tournament.backup.reason.beforeImport', 'Before an import'),
    [BACKUP_REASONS.BEFORE_RESTORE]: t('tournament.backup.reason.beforeRestore', 'Before a copy was restored'),
    [BACKUP_REASONS.BEFORE_UPDATE]: t('tournament.backup.reason.beforeUpdate', 'Before an update'),
  }
  return texts[reason] ?? reason
}

const MEGABYTE = 1024 * 1024

export function formatBackupSize(bytes = 0): string {
  if (!bytes) return ''
  return bytes < MEGABYTE ? `${Math.max(1, Math.round(bytes / 1024))} Ko` : `${(bytes / MEGABYTE).toFixed(1)} Mo`
}

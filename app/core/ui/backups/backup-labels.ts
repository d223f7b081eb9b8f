import { BACKUP_REASONS } from '../../backup/backup.constants'
import { languageOf } from '../../i18n/days'
import type { Translator } from '../../i18n/i18n'
import type { Locale } from '../../i18n/locales'
import { writeNumber } from '../../i18n/typed'

/** A copy's moment as people read it, with the seconds: each restore makes one. A text that is none stays as it is. */
export function formatBackupDate(value: unknown, locale: string): string {
  const date = new Date(String(value ?? ''))
  if (Number.isNaN(date.getTime())) return String(value ?? '')
  try {
    return date.toLocaleString(languageOf(locale), { dateStyle: 'medium', timeStyle: 'medium' })
  } catch {
    return date.toISOString().slice(0, 16).replace('T', ' ')
  }
}

/** Why a copy was made, as people say it. */
export function backupReason(reason: string, { t }: Translator): string {
  const texts: Record<string, string> = {
    [BACKUP_REASONS.AUTO_STARTUP]: t('tournament.backup.reason.automatic', 'Made automatically'),
    [BACKUP_REASONS.MANUAL]: t('tournament.backup.reason.manual', 'Made by hand'),
    [BACKUP_REASONS.BEFORE_DELETE]: t('tournament.backup.reason.beforeDelete', 'Before a tournament was deleted'),
    [BACKUP_REASONS.BEFORE_IMPORT]: t('tournament.backup.reason.beforeImport', 'Before an import'),
    [BACKUP_REASONS.BEFORE_RESTORE]: t('tournament.backup.reason.beforeRestore', 'Before a copy was restored'),
    [BACKUP_REASONS.BEFORE_UPDATE]: t('tournament.backup.reason.beforeUpdate', 'Before an update'),
    [BACKUP_REASONS.SCHEDULED]: t('tournament.backup.reason.scheduled', 'At a set time'),
    [BACKUP_REASONS.RECOVERY]: t('tournament.backup.reason.recovery', 'During a recovery'),
  }
  return texts[reason] ?? reason
}

const UNITS = { fr: ['o', 'Ko', 'Mo'], others: ['B', 'KB', 'MB'] }

/** How long a file is; nothing where it is not known. */
export function formatBackupSize(bytes: number | undefined, locale: Locale): string {
  if (!bytes) return ''
  const units = locale === 'fr' ? UNITS.fr : UNITS.others
  const power = bytes < 1024 ? 0 : bytes < 1024 ** 2 ? 1 : 2
  return `${writeNumber(Math.round((10 * bytes) / 1024 ** power) / 10, locale)} ${units[power]}`
}

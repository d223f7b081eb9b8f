import { recordOf } from '../records'
import { BACKUP_DEFAULTS, type BackupSettings } from './backup.constants'

/** Beside the other settings. */
export const BACKUP_SETTINGS_KEY = 'backup'
/** Of the copies that are made by themselves. */
export const MOST_KEPT = 100

/** With none left, a start would delete all copies that it makes by itself, the newest included. */
function keptCopies(stored: unknown) {
  const count = Math.trunc(Number(stored)) || BACKUP_DEFAULTS.keepLast
  return Math.min(MOST_KEPT, Math.max(1, count))
}

/** The settings of a stored record, each of which may be missing. */
export function backupSettingsOf(stored: unknown): BackupSettings {
  const given = Object.entries(recordOf(stored)).filter(([, value]) => value !== null && value !== undefined)
  const settings: BackupSettings = { ...BACKUP_DEFAULTS, ...Object.fromEntries(given) }
  return { ...settings, keepLast: keptCopies(settings.keepLast) }
}

/** Whether a copy is made when Marwen is opened. */
export const copiesAtStart = ({ enabled, onStartup }: BackupSettings) => enabled && onStartup

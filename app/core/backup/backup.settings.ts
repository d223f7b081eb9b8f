import { recordOf } from '../records'
import { BACKUP_DEFAULTS, type BackupSettings } from './backup.constants'

/** Beside the other settings. */
export const BACKUP_SETTINGS_KEY = 'backup'

/** The settings of a stored record, each of which may be missing. */
export function backupSettingsOf(stored: unknown): BackupSettings {
  const given = Object.entries(recordOf(stored)).filter(([, value]) => value !== null && value !== undefined)
  const settings: BackupSettings = { ...BACKUP_DEFAULTS, ...Object.fromEntries(given) }
  return { ...settings, keepLast: Number(settings.keepLast) }
}

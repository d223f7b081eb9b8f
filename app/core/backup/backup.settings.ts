import type { Database } from '../db/database'
import { createSettingsStore } from '../engine/settings/settings.store'
import { parseRecord, recordOf } from '../records'
import { BACKUP_DEFAULTS, type BackupSettings } from './backup.constants'

/** Beside the other settings. */
export const BACKUP_SETTINGS_KEY = 'backup'

/** The settings of a stored record, each of which may be missing. */
export function backupSettingsOf(stored: unknown): BackupSettings {
  const given = Object.entries(recordOf(stored)).filter(([, value]) => value !== null && value !== undefined)
  const settings: BackupSettings = { ...BACKUP_DEFAULTS, ...Object.fromEntries(given) }
  return { ...settings, keepLast: Number(settings.keepLast) }
}

export async function readBackupSettings(db: Database): Promise<BackupSettings> {
  const { [BACKUP_SETTINGS_KEY]: stored = '' } = await createSettingsStore(db).getAllSettings()
  return backupSettingsOf(parseRecord(stored))
}

/*
 * Reads the backup settings directly from a database and gives them the same defaults and limits
 * as the service gives those it reads.
 */
import type { Database } from '../db/database'
import { createSettingsStore } from '../engine/settings/settings.store'
import { parseRecord } from '../records'
import { BACKUP_SETTINGS_KEY, backupSettingsOf } from './backup.settings'

/** How the database wants its copies made. */
export async function readBackupSettings(db: Database) {
  const { [BACKUP_SETTINGS_KEY]: stored = '' } = await createSettingsStore(db).getAllSettings()
  return backupSettingsOf(parseRecord(stored))
}

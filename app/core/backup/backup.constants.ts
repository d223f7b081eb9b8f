/** Why a copy was made. The codes stand in manifests and file names. */
export const BACKUP_REASONS = {
  AUTO_STARTUP: 'auto_startup',
  MANUAL: 'manual',
  BEFORE_DELETE: 'before_delete',
  BEFORE_IMPORT: 'before_import',
  BEFORE_RESTORE: 'before_restore',
  BEFORE_UPDATE: 'before_update',
  SCHEDULED: 'scheduled',
  RECOVERY: 'recovery',
} as const

export const BACKUP_FORMAT_VERSION = 1

export const BACKUP_DEFAULTS = {
  enabled: true,
  onStartup: true,
  beforeDangerousActions: true,
  frequency: 'disabled',
  keepLast: 10,
  createRecoveryKit: true,
}
export type BackupSettings = typeof BACKUP_DEFAULTS

/** The tables whose rows a kit's health report counts. */
export const IANSEO_BACKUP_TABLES = [
  'Tournament',
  'DistanceInformation',
  'Session',
  'AvailableTarget',
  'Entries',
  'Qualifications',
  'LookUpEntries',
  'Scheduler',
  'ModulesParameters',
  'Events',
  'Individuals',
  'Teams',
  'TargetFaces',
  'Classes',
  'Divisions',
  'Countries',
] as const

/** Copies that belong to no single competition are filed under this code. */
export const GLOBAL_CODE = 'global'

/** A competition's code as the name of a folder; copies go by it. */
export const safeCode = (code = '') => (code || GLOBAL_CODE).replace(/[^\w-]/gu, '_').slice(0, 64)

/** By which codes are compared. Those that Ianseo gave may have small letters; a competition may be called "GLOBAL". */
export function codeKey(code?: string) {
  const safe = safeCode(code)
  return safe === GLOBAL_CODE ? safe : safe.toUpperCase()
}

/** What a copy is asked for. */
export interface BackupRequest {
  reason?: string
  /** Where it is filed; `global` without one. */
  tournamentCode?: string
  tournamentId?: number
}

/** What a copy is made of. */
export interface BackupSubject extends BackupRequest {
  /**
   * The last time before it that any competition on the web got another code: it tells the changes from later ones, whatever
   * the clock said. None had been noted where it is missing.
   */
  lastCodeChange?: number
}

interface Description extends Pick<BackupSubject, 'lastCodeChange'> {
  formatVersion: number
  appName: string
  appVersion: string
  createdAt: string
  reason: string
  runtime: 'desktop' | 'web'
  database: 'sqlite' | 'mariadb'
  tournamentCode: string
  tournamentId: number
}

/** Stands as JSON beside each copy. */
export interface BackupManifest extends Description {
  /** Counts the copies of an installation, whatever its clock said. Older releases did not. */
  number?: number
  schemaVersion: null
  /** That of the SQLite file, in bytes. */
  size: number
  /** "sha256:" and the digest of the SQLite file. */
  checksum: string | null
  backupFile?: string
  backupFiles?: string[]
}

export interface BackupEntry extends BackupManifest {
  id: string
}

/** The manifest inside a recovery kit. */
export interface KitManifest extends Description {
  type: 'recovery-kit'
  contents: string[]
}

export interface KitEntry {
  id: string
  filename: string
  filePath: string
  tournamentCode: string
  size: number
  createdAt: string
}

/** How the database inside a kit was when the kit was made. */
export interface Diagnostic {
  createdAt: string
  runtime: string
  database: string
  tournamentCode: string
  checks: Record<string, 'ok' | 'fail'>
  /** The number of rows by table. */
  tables: Record<string, number>
  errors: string[]
}

export interface Validation {
  ok: boolean
  checks: Record<string, boolean | number | null>
  errors: string[]
  manifest?: BackupManifest | null
}

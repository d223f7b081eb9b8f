import { readFileSync, statSync } from 'node:fs'

export interface TenantConnection {
  /** The driver, a colon, and what it connects to: `mysql:host=…;port=…;dbname=…;charset=…` or `sqlite:<file>`. */
  dsn: string
  user: string
  pass: string
}

export interface ApiConfig {
  /** Other sites whose pages may call the API with the user's cookies. */
  CORS_ALLOW_ORIGIN: readonly string[]
  /** A value by which the platform's administrator lets the recovery account choose a new password, once. */
  recoveryReset: string
  dbTenants: Readonly<Record<string, TenantConnection>>
  /** No local file exists yet: whoever opens the server first sets it up. */
  isFirstRun?: boolean
  host: string
  port: number
}

/** Until a database is chosen, everything is kept in a file for trying the system out. */
const TRIAL: TenantConnection = { dsn: 'sqlite:api/data/trial.sqlite', user: '', pass: '' }

function parse(file: string): Partial<ApiConfig> {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    // The parser's own message would quote the file, passwords included.
    throw new Error('The configuration file cannot be read as JSON')
  }
}

const configOf = (local: Partial<ApiConfig>): ApiConfig => ({
  CORS_ALLOW_ORIGIN: [local.CORS_ALLOW_ORIGIN ?? []].flat(),
  recoveryReset: (local.recoveryReset || process.env.MARWEN_RECOVERY_RESET || '').trim(),
  dbTenants: local.dbTenants ?? { default: TRIAL },
  host: local.host ?? '127.0.0.1',
  port: local.port ?? 8080,
})

/** The configuration in force. The local file that overrides the built-in values is read again when it changes. */
export function createConfigReader(file: string) {
  let last: { version: string; config: ApiConfig } | undefined
  return () => {
    const found = statSync(file, { throwIfNoEntry: false })
    const version = found ? `${found.ino} ${found.size} ${found.mtimeMs}` : 'absent'
    if (last?.version !== version)
      last = { version, config: found ? configOf(parse(file)) : { ...configOf({}), isFirstRun: true } }
    return last.config
  }
}

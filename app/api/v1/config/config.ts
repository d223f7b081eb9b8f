import { existsSync, mkdirSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { PAGE_SETTINGS, type PageConfig } from '../../../core/config'
import { messageOf } from '../../../core/errors'
import { syncFolder } from '../../../core/node/sync-folder'
import { isGroup } from '../../../core/records'
import { UPDATE_BASE_URL } from '../../../core/updates/update-config'
import { textOf } from '../lib/body'
import { faultyLine } from './json-fault'

export interface TenantConnection {
  /** The driver, a colon, and what it connects to: `mysql:host=…;port=…;dbname=…;charset=…` or `sqlite:<file>`. */
  dsn: string
  user: string
  pass: string
  /** The certificate by which a server elsewhere proves that it is the one whose password this is, where it needs that. */
  ca?: string
}

/** How releases are made of the installed version; hardly any server does that. */
export interface ReleaseConfig {
  enabled?: boolean
  updatePublishUrl?: string
  /** Never leaves the server but for the update site. */
  publishToken?: string
  product?: string
  channel?: string
  packagePrefix?: string
  /** Paths that stay here, besides those that always do. */
  exclude?: string[]
}

export interface ApiConfig {
  /** The local file that overrides the built-in values. */
  file: string
  /** Other sites whose pages may call the API with the user's cookies. */
  CORS_ALLOW_ORIGIN: readonly string[]
  /** A value by which the platform's administrator lets the recovery account choose a new password, once. */
  recoveryReset: string
  dbTenants: Readonly<Record<string, TenantConnection>>
  /** What everybody who opens the page may know. */
  page: PageConfig
  release: ReleaseConfig
  /** No database is chosen yet: whoever opens the server first sets it up. */
  isFirstRun?: boolean
  host: string
  port: number
}

type LocalConfig = Partial<ApiConfig>

/** What the settings hold is not checked yet. */
function parse(file: string): LocalConfig {
  const local = parseJson(file, readFileSync(file, 'utf8'))
  if (!isGroup(local)) throw new Error(`${file} holds no settings by their names`)
  return local
}

function parseJson(file: string, text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    // The parser's own message would quote the file, passwords included.
    throw new Error(`${file} is no valid JSON: look at line ${faultyLine(text)} and at the one before`)
  }
}

/** Somebody may have typed a password or a reset value of digits without quotation marks. */
const connectionOf = ({ dsn, user, pass, ca }: Partial<TenantConnection>): TenantConnection => ({
  dsn: textOf(dsn),
  user: textOf(user),
  pass: textOf(pass),
  ca: ca && textOf(ca),
})

/** The page asks the account server and the update server that this server knows, unless told otherwise. */
function pageConfigOf(given: PageConfig = {}): PageConfig {
  const { MARWEN_AUTH_BASE_URL: authBaseUrl, MARWEN_UPDATE_BASE_URL } = process.env
  const updateBaseUrl = MARWEN_UPDATE_BASE_URL || UPDATE_BASE_URL || undefined
  const config: PageConfig = { authBaseUrl, updateBaseUrl, ...given }
  return Object.fromEntries(PAGE_SETTINGS.map((name) => [name, config[name]]))
}

const configOf = (file: string, local: LocalConfig): ApiConfig => ({
  file,
  CORS_ALLOW_ORIGIN: [local.CORS_ALLOW_ORIGIN ?? []].flat(),
  recoveryReset: (textOf(local.recoveryReset) || process.env.MARWEN_RECOVERY_RESET || '').trim(),
  dbTenants: Object.fromEntries(
    Object.entries(local.dbTenants ?? {}).map(([name, connection]) => [name, connectionOf(connection)]),
  ),
  isFirstRun: !local.dbTenants,
  page: pageConfigOf(local.page),
  release: local.release ?? {},
  host: local.host ?? '127.0.0.1',
  port: local.port ?? 8080,
})

/**
 * The configuration in force. The local file that overrides the built-in values is read again when it changes. While it
 * cannot be read, the last one holds, and `tell` gets the reason once.
 */
export function createConfigReader(file: string, tell: (problem: string) => void = () => {}) {
  let last: { version: string; config: ApiConfig } | undefined

  function readNext(exists: boolean): ApiConfig {
    try {
      return configOf(file, exists ? parse(file) : {})
    } catch (error) {
      if (!last) throw error
      tell(messageOf(error))
      return last.config
    }
  }
  return () => {
    const found = statSync(file, { throwIfNoEntry: false })
    const version = found ? `${found.ino} ${found.size} ${found.mtimeMs}` : 'absent'
    if (last?.version !== version) last = { version, config: readNext(found !== undefined) }
    return last.config
  }
}

/** Writes what `change` answers into the local file, and keeps whatever else stands there. */
export function changeConfig(file: string, change: (local: LocalConfig) => LocalConfig) {
  const local = existsSync(file) ? parse(file) : {}
  const text = JSON.stringify({ ...local, ...change(local) }, null, 2)
  mkdirSync(dirname(file), { recursive: true, mode: 0o770 })
  // Requests read the file at any time, and a power cut may come: it changes as a whole. It holds passwords.
  writeFileSync(`${file}.new`, text, { mode: 0o640, flush: true })
  renameSync(`${file}.new`, file)
  syncFolder(dirname(file))
}

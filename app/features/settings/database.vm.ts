import { codedError } from '../../core/errors'
import { dataOf } from '../../core/http/http-client'
import { sendPageEvent } from '../../core/page-events'
import { type DatabaseState, DEFAULT_DATABASE_PORT } from '../../core/server-setup'
import type { ServiceLocator } from '../../core/ui/services'
import { explainConnection } from '../../core/ui/setup/connection'
import { readSignInSettings } from './sign-in-settings'

/** What the server works with. */
interface CurrentConnection {
  configured: boolean
  /** A file on the server, for trying Marwen out. */
  trial?: boolean
  host?: string
  port?: number
  dbName?: string
  user?: string
  connected?: boolean
  state?: DatabaseState | null
}

export interface Connection {
  host: string
  port: number | null
  dbName: string
  user: string
  pass: string
}

interface Answer {
  ok: boolean
  /** A code, or in the words of the database's driver, with its code. */
  error?: string
  code?: string
  state?: DatabaseState
}

/** Time to read that it worked. */
const RELOAD_MILLISECONDS = 1200

export async function createDatabaseViewModel(locator: ServiceLocator) {
  const [apiClient, i18n, saveService] = [locator.get('apiClient'), locator.get('i18n'), locator.get('saveService')]
  const [current, signIn] = await Promise.all([
    dataOf(apiClient.get<CurrentConnection>('/setup/current')),
    readSignInSettings(apiClient),
  ])
  const { host = '', port = DEFAULT_DATABASE_PORT, dbName = '', user = '' } = current
  const sent = (connection: Connection) => ({ ...connection, port: connection.port ?? DEFAULT_DATABASE_PORT })

  return {
    i18n,
    toastService: locator.get('toastService'),
    current,
    connection: { host, port, dbName, user, pass: '' } as Connection,
    /** Only an administrator may do what concerns everybody's accounts, and nobody can prove to be one without signing in. */
    needsSignIn: Boolean(signIn && !signIn.enabled && signIn.admins),

    /** The server sends its password nowhere but where it belongs. */
    knowsPassword: (wanted: Connection) =>
      !current.trial && wanted.host === host && wanted.port === port && wanted.user === user,
    isSame: (wanted: Connection) => wanted.host === host && wanted.port === port && wanted.dbName === dbName,

    async test(connection: Connection): Promise<DatabaseState> {
      const answer = await dataOf(apiClient.post<Answer>('/setup/test-connection', sent(connection)))
      if (answer.state) return answer.state
      throw codedError(answer.code ?? '', explainConnection(answer.code, i18n))
    },

    /** Answers whether the server has moved; it has not while an administrator of the other database is missing. */
    async change(connection: Connection, more: { confirmSeed?: boolean; login?: string; password?: string }) {
      // What this page has under way still goes to the present one.
      await saveService.whenIdle()
      const answer = await dataOf(apiClient.post<Answer>('/setup/update-connection', { ...sent(connection), ...more }))
      if (answer.ok) return true
      if (answer.error?.endsWith('Administrator')) return false
      throw codedError(answer.code ?? '', answer.code ? explainConnection(answer.code, i18n) : (answer.error ?? ''))
    },

    async exportAll() {
      // A refusal would stand in the place of the page.
      await apiClient.get('/setup/export?check=1')
      location.assign(apiClient.buildUrl('/setup/export'))
    },

    async importAll(file: File) {
      await saveService.whenIdle()
      const form = new FormData()
      form.set('confirm', '1')
      form.set('file', file)
      const { ok, error = '' } = await dataOf(apiClient.post<Answer>('/setup/import', form))
      if (!ok) throw new Error(error)
    },

    /** What this page knows belongs to the database from before. */
    startAnew: () => setTimeout(sendPageEvent, RELOAD_MILLISECONDS, 'marwen:database-replaced'),
  }
}
export type DatabaseViewModel = Awaited<ReturnType<typeof createDatabaseViewModel>>

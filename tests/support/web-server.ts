import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll } from 'vitest'
import type { ApiConfig } from '../../app/api/v1/config/config'
import * as features from '../../app/api/v1/features'
import type { ApiOptions } from '../../app/api/v1/lib/api'
import { openBrowserSessions } from '../../app/api/v1/lib/browser-sessions'
import { createWebServer } from '../../app/api/v1/lib/web-server'
import type { Database } from '../../app/core/db/database'
import { createModuleFolders } from '../../app/core/node/module-folders'
import { useFolder } from './folder'

/** A configuration that differs from the built-in one in what is given. */
export const configWith = (changes: Partial<ApiConfig>): ApiConfig => ({
  file: '',
  CORS_ALLOW_ORIGIN: [],
  recoveryReset: '',
  dbTenants: {},
  page: {},
  release: {},
  host: '127.0.0.1',
  port: 0,
  ...changes,
})

export interface ServerOptions extends Partial<Omit<ApiOptions, 'databases'>> {
  databases?: Partial<ApiOptions['databases']>
}

/** The real web server over the given database, for the tests of a file or of the `describe` around it. */
export function useWebServer(db: Database, { databases, ...options }: ServerOptions = {}) {
  const folder = useFolder()
  let address = ''
  let stop: () => Promise<void>

  beforeAll(async () => {
    writeFileSync(join(folder, 'index.html'), '<title>Marwen</title>')
    const sessions = openBrowserSessions(join(folder, 'sessions.sqlite'))
    const server = await createWebServer({
      pageFolder: folder,
      moduleFolders: createModuleFolders({ pageFolder: folder, othersFolder: join(folder, 'others') }),
      logFile: join(folder, 'marwen.log'),
      ...features,
      readConfig: () => configWith({}),
      databases: {
        folder,
        tenant: () => db,
        makeFile: async () => {},
        offline: () => db,
        alone: (_connection, work) => work(),
        share: (start) => start(),
        ...databases,
      },
      sessions,
      ...options,
    })
    address = await server.listen({ host: '127.0.0.1', port: 0 })
    stop = async () => {
      await server.close()
      sessions.close()
    }
  })
  afterAll(() => stop())

  return {
    /** The folder of the page, with the server's log in it. */
    folder,
    /** For an API client of a test. */
    get apiBaseUrl() {
      return `${address}/api/v1`
    },
    fetch: (path: string, init?: RequestInit) => fetch(address + path, init),
    /** Sends a request to the API and answers its status with the envelope. */
    async send(method: string, path: string, body?: unknown, headers?: Record<string, string>) {
      const response = await fetch(`${address}/api/v1${path}`, { method, headers, body: JSON.stringify(body) })
      return { status: response.status, ...(await response.json()) }
    },
  }
}

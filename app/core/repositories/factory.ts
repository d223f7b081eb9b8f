import type { Database } from '../db/database'
import type { ApiClient } from '../http/api-client'
import { makeWebBuilders } from './api'
import { createSettingsApiRepository } from './api/settings'
import type { Repositories, SettingsRepository } from './contracts'
import type { HostServices } from './sqlite'

/** The stores are most of the system's rules, which a browser on the web leaves to the server. */
export const loadStores = () => import('./sqlite')

/** Gives the repositories of the edition that runs: the desktop has a local database, the web has none. */
export async function createRepositoryFactory({
  apiClient,
  sqliteClient,
  ...host
}: {
  apiClient: ApiClient
  sqliteClient: Database | null
} & HostServices) {
  const stores = sqliteClient && (await loadStores())
  const builders = stores ? stores.makeSqliteBuilders(sqliteClient, host) : makeWebBuilders(apiClient, host.appConfig)
  return {
    /** The parameters that something keeps under a module name of its own. */
    settingsOf: (moduleName: string): SettingsRepository =>
      stores
        ? stores.createSettingsSqliteRepository({ sqliteClient, moduleName })
        : createSettingsApiRepository({ apiClient, moduleName }),

    create<Name extends keyof Repositories>(name: Name): Repositories[Name] {
      const build = builders[name]
      if (!build) throw new Error(`Unknown repository: ${name}`)
      return build()
    },
  }
}
export type RepositoryFactory = Awaited<ReturnType<typeof createRepositoryFactory>>

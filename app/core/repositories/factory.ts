import type { Database } from '../db/database'
import type { ApiClient } from '../http/api-client'
import { createSessionApiRepository } from './api/session'
import { createSettingsApiRepository } from './api/settings'
import { createTournamentApiRepository } from './api/tournament'
import type { Repositories } from './contracts'
import { createSessionSqliteRepository } from './sqlite/session'
import { createSettingsSqliteRepository } from './sqlite/settings'
import { createTournamentSqliteRepository } from './sqlite/tournament'

type Builders = { [Name in keyof Repositories]: () => Repositories[Name] }

const makeWebBuilders = (apiClient: ApiClient): Builders => ({
  settings: () => createSettingsApiRepository({ apiClient }),
  session: createSessionApiRepository,
  tournament: () => createTournamentApiRepository({ apiClient }),
})

const makeDesktopBuilders = (sqliteClient: Database): Builders => ({
  settings: () => createSettingsSqliteRepository({ sqliteClient }),
  session: () => createSessionSqliteRepository({ sqliteClient }),
  tournament: () => createTournamentSqliteRepository({ sqliteClient }),
})

/** Gives the repositories of the edition that runs: the desktop has a local database, the web has none. */
export function createRepositoryFactory({
  apiClient,
  sqliteClient,
}: {
  apiClient: ApiClient
  sqliteClient: Database | null
}) {
  const builders = sqliteClient ? makeDesktopBuilders(sqliteClient) : makeWebBuilders(apiClient)
  return {
    create<Name extends keyof Repositories>(name: Name): Repositories[Name] {
      const build = builders[name]
      if (!build) throw new Error(`Unknown repository: ${name}`)
      return build()
    },
  }
}
export type RepositoryFactory = ReturnType<typeof createRepositoryFactory>

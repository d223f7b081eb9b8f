import type { Database } from '../db/database'
import { createTournamentStore } from '../engine/tournament.store'
import type { ApiClient } from '../http/api-client'
import { createSessionApiRepository } from './api/session'
import { createSettingsApiRepository } from './api/settings'
import { createTournamentApiRepository } from './api/tournament'
import type { Repositories } from './contracts'
import { guardRepository } from './lock-guard'
import { createSessionSqliteRepository } from './sqlite/session'
import { createSettingsSqliteRepository } from './sqlite/settings'

type Builders = { [Name in keyof Repositories]: () => Repositories[Name] }

export const makeWebBuilders = (apiClient: ApiClient): Builders => ({
  settings: () => createSettingsApiRepository({ apiClient }),
  session: createSessionApiRepository,
  tournament: () => createTournamentApiRepository({ apiClient }),
})

const makeDesktopBuilders = (sqliteClient: Database): Builders => ({
  settings: () => createSettingsSqliteRepository({ sqliteClient }),
  session: () => createSessionSqliteRepository({ sqliteClient }),
  tournament: () => createTournamentStore(sqliteClient),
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
      const repository = build()
      return sqliteClient ? guardRepository(name, repository, sqliteClient) : repository
    },
  }
}
export type RepositoryFactory = ReturnType<typeof createRepositoryFactory>

import type { Database } from '../../db/database'
import { createTournamentStore } from '../../engine/tournaments/tournament.store'
import type { RemoteLink } from '../../platform/desktop-api'
import type { RepositoryBuilders } from '../contracts'
import { createAuthSqliteRepository } from './auth'
import { createSessionSqliteRepository } from './session'
import { createSettingsSqliteRepository } from './settings'

/** The repositories of the desktop edition, each a store over the local database. */
export const makeSqliteBuilders = (sqliteClient: Database, remote?: RemoteLink): RepositoryBuilders => ({
  auth: () => createAuthSqliteRepository({ remote }),
  settings: () => createSettingsSqliteRepository({ sqliteClient }),
  session: () => createSessionSqliteRepository({ sqliteClient }),
  tournament: () => createTournamentStore(sqliteClient),
})

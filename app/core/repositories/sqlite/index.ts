import type { Database } from '../../db/database'
import { createTournamentStore } from '../../engine/tournament.store'
import type { RepositoryBuilders } from '../contracts'
import { createSessionSqliteRepository } from './session'
import { createSettingsSqliteRepository } from './settings'

/** The repositories of the desktop edition, each a store over the local database. */
export const makeSqliteBuilders = (sqliteClient: Database): RepositoryBuilders => ({
  settings: () => createSettingsSqliteRepository({ sqliteClient }),
  session: () => createSessionSqliteRepository({ sqliteClient }),
  tournament: () => createTournamentStore(sqliteClient),
})

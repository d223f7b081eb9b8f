import type { Database } from '../../db/database'
import { createLocksStore } from '../../engine/locks.store'
import { createTournamentStore } from '../../engine/tournament.store'
import type { TournamentRepository } from '../contracts'

export const createTournamentSqliteRepository = ({
  sqliteClient,
}: {
  sqliteClient: Database
}): TournamentRepository => ({
  ...createTournamentStore(sqliteClient),
  ...createLocksStore(sqliteClient),
})

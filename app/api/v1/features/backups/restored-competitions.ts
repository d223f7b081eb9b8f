import type { Database } from '../../../../core/db/database'
import type { Restored } from '../../../../core/engine/locks/locks'

/** The last return of each competition to a copy, by its database and id, since this server runs. */
const restored = new WeakMap<Database, Map<number, Restored>>()

export function noteRestored(db: Database, tournamentIds: readonly number[], to: string) {
  const competitions = restored.get(db) ?? new Map<number, Restored>()
  restored.set(db, competitions)
  for (const id of tournamentIds) competitions.set(id, { at: new Date().toISOString(), to })
}

export const restoredOf = (db: Database, tournamentId: number) => restored.get(db)?.get(tournamentId)

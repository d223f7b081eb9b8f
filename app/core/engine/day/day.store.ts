import type { Database } from '../../db/database'
import { rankWaiting } from '../finals/waiting-events'
import { type DayOptions, readDay, readPrinted } from './day'

/** The competition day, for all that shows or prints it. */
export const createDayStore = (db: Database) => ({
  readDay: (tournamentId: number, options: DayOptions) => readDay(db, tournamentId, options),

  /** Ranks first whatever waits for its draw. */
  async readPrinted(tournamentId: number, options: DayOptions) {
    await rankWaiting(db, tournamentId)
    return readPrinted(db, tournamentId, options)
  },
})
export type DayStore = ReturnType<typeof createDayStore>

import type { Database } from '../../db/database'
import { rankWaiting } from '../finals/waiting-events'
import { type DayOptions, readDay } from './day'

interface Asked extends Pick<DayOptions, 'anonymous'> {
  /** Ranks first whatever waits for its draw, and adds the archers of each team. */
  document?: boolean
}

/** The competition day, for all that shows or prints it. */
export const createDayStore = (db: Database) => ({
  async readDay(tournamentId: number, { anonymous, document = false }: Asked = {}) {
    if (document) await rankWaiting(db, tournamentId)
    return readDay(db, tournamentId, { anonymous, archers: document })
  },
})
export type DayStore = ReturnType<typeof createDayStore>

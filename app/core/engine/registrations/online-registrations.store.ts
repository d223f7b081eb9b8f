/*
 * Connects the takeover of online registrations to the database. Both methods fetch the
 * competition's first day and run takeOverOnline on a registration book; the preview reads a book
 * of its own and drops it, while the import works on the one that changeRegistrations hands over.
 */
import type { Database } from '../../db/database'
import type { KnownBrackets } from '../operations/known-brackets'
import { requireTournament } from '../tournaments/tournament-details'
import {
  type CancelledEntry,
  type OnlineOutcome,
  type OnlineRegistration,
  takeOverOnline,
} from './online-registrations'
import { changeRegistrations, readRegistrationBook } from './registration-book.store'

interface OnlineEntries {
  rows: OnlineRegistration[]
  cancelled?: CancelledEntry[]
}

/**
 * Cancelled entries add no codes: they are looked up among the registrations, not in the licence
 * base.
 */
const codesOf = (rows: readonly OnlineRegistration[]) => rows.map(({ licenseNumber }) => licenseNumber)

/** The registrations that a competition gets from the online registration service. */
export const createOnlineRegistrationsStore = (db: Database) => ({
  /** What would come of it, without writing anything. */
  previewOnline: (tournamentId: number, { rows, cancelled }: OnlineEntries): Promise<OnlineOutcome> =>
    db.exclusive(async (db) => {
      // This db is the one of the exclusive block and hides the outer one, so both reads belong to
      // it. The day decides which age classes are open.
      const { ToWhenFrom: day } = await requireTournament(db, tournamentId)
      // takeOverOnline changes the book in memory, so it must be one read for this call alone.
      return takeOverOnline(await readRegistrationBook(db, tournamentId, codesOf(rows)), rows, { day, cancelled })
    }),

  importOnline: (
    tournamentId: number,
    { rows, cancelled, agreed, takenBack }: OnlineEntries & KnownBrackets & { agreed?: readonly string[] },
  ): Promise<OnlineOutcome> =>
    changeRegistrations(
      db,
      tournamentId,
      async (book, db) => {
        const { ToWhenFrom: day } = await requireTournament(db, tournamentId)
        return takeOverOnline(book, rows, { day, cancelled, agreed })
      },
      { archerCodes: codesOf(rows), takenBack },
    ),
})
export type OnlineRegistrationsStore = ReturnType<typeof createOnlineRegistrationsStore>

/*
 * Reads what currently stands before two of the registration operations run, in the form that
 * their `was` takes. Both go through the same readers as the operations' own store.
 */
import type { LinkedChanges } from '../linked/linked-changes'
import { readRegistrationBook } from './registration-book.store'
import { createRegistrationsStore } from './registrations.store'
import { seenArchers } from './seen-archers'

export const registrationChanges = {
  recalculateParticipationFlags: {
    async was(db, { tournamentId = 0, qualificationId }) {
      const { registrations } = await readRegistrationBook(db, tournamentId)
      // An unknown id leaves `one` undefined, and the filter below then matches nobody.
      const one = registrations.find(({ EnId }) => EnId === qualificationId)
      return seenArchers(registrations.filter(({ EnCode }) => EnCode === one?.EnCode))
    },
  },
  setPublicationOptOut: {
    async was(db, tournamentId, archerCode) {
      const { publicationOptOut } = await createRegistrationsStore(db).getArcher(tournamentId, archerCode)
      return { publicationOptOut }
    },
  },
} satisfies LinkedChanges<'registration'>

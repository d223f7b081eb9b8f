import { folded } from '../../db/folded'
import type { LinkedChanges } from '../linked/linked-changes'
import { readRegistrationBook } from '../registrations/registration-book.store'
import { seenArchers } from '../registrations/seen-archers'

export const registrationImportChanges = {
  commitImportRegistrations: {
    async was(db, { tournamentId = 0, ...lists }) {
      const lines = Object.values(lists).filter(Array.isArray).flat() as { licenseNumber?: string }[]
      const codes = new Set(lines.map(({ licenseNumber = '' }) => folded(licenseNumber)))
      const { registrations } = await readRegistrationBook(db, tournamentId)
      return seenArchers(registrations.filter(({ EnCode }) => codes.has(folded(EnCode))))
    },
  },
} satisfies LinkedChanges<'registrationImport'>

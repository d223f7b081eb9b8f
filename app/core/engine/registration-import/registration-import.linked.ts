/*
 * Finds the stored registrations whose licences a commit names, and splits a request into the part
 * that is known and the simple lines that are not.
 */
import { groupBy } from '../../collections'
import { folded } from '../../db/folded'
import type { LinkedChanges } from '../linked/linked-changes'
import { readRegistrationBook } from '../registrations/registration-book.store'
import { seenArchers } from '../registrations/seen-archers'

export const registrationImportChanges = {
  commitImportRegistrations: {
    async was(db, { tournamentId = 0, ...lists }) {
      // Keeps the lists and drops the mode and flags that stand beside them in the request.
      const lines = Object.values(lists).filter(Array.isArray).flat() as { licenseNumber?: string }[]
      // Both sides pass through folded, so that spellings it evens out still meet.
      const codes = new Set(lines.map(({ licenseNumber = '' }) => folded(licenseNumber)))
      const { registrations } = await readRegistrationBook(db, tournamentId)
      return seenArchers(registrations.filter(({ EnCode }) => codes.has(folded(EnCode))))
    },
    // Simple lines are asked about one by one, each in a request of its own, and everything else
    // stays with the known part. A part without a filled list becomes undefined.
    divided({ tournamentId, simpleDirectives = [], ...others }, isKnown) {
      const lines = groupBy(simpleDirectives, (line) => isKnown({ simpleDirectives: [line] }))
      const known = { tournamentId, simpleDirectives: lines.get(true) ?? [], ...others }
      const overlooked = { tournamentId, simpleDirectives: lines.get(false) ?? [] }
      const isAny = (lists: object) => Object.values(lists).some((list) => Array.isArray(list) && list.length > 0)
      return { known: isAny(known) ? known : undefined, overlooked: isAny(overlooked) ? overlooked : undefined }
    },
  },
} satisfies LinkedChanges<'registrationImport'>

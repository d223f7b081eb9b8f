import type { LinkedChanges } from '../linked/linked-changes'
import { readTieBreaks, tieBreakId, tieBreaksById } from './tie-breaks'

export const resultsChanges: LinkedChanges<'results'> = {
  saveTieBreaks: {
    was: async (db, tournamentId, { items }) => ({
      items: tieBreaksById(await readTieBreaks(db, tournamentId, items.map(tieBreakId))),
    }),
  },
}

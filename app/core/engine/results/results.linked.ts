/*
 * Adds to two changes of the results what linked copies need to know: which typed sums a change of
 * arrows settles, and which tie-breaks stood there before.
 */
import { callOf } from '../linked/journal'
import type { LinkedChanges } from '../linked/linked-changes'
import { readTieBreaks, tieBreakId, tieBreaksById } from './tie-breaks'

export const resultsChanges = {
  setArrowString: {
    /** The sums that somebody has typed without the arrows. */
    settles(tournamentId, { QuId = 0, serie }) {
      // For distance 2 this gives QuD2Score, QuD2Hits, QuD2Gold and QuD2Xnine, each 0.
      const sums = ['Score', 'Hits', 'Gold', 'Xnine'].map((column) => [`QuD${serie}${column}`, 0])
      return callOf('results', 'set', tournamentId, { QuId, ...Object.fromEntries(sums) })
    },
  },
  saveTieBreaks: {
    was: async (db, tournamentId, { items }) => ({
      items: tieBreaksById(await readTieBreaks(db, tournamentId, items.map(tieBreakId))),
    }),
  },
} satisfies LinkedChanges<'results'>

/*
 * Supplies what linked changes to the screens need beforehand: a number for a screen or page to be
 * added, and what stands in one, read through the store, before it is deleted.
 */
import type { LinkedChanges } from '../linked/linked-changes'
import { ownNumber } from '../linked/own-number'
import { createTvStore, pageIn, screenIn } from './tv.store'

export const tvChanges = {
  addRule: { chosen: async (_db, _tournamentId, { id = ownNumber() }) => ({ id }) },
  addPage: { chosen: async (_db, _tournamentId, _ruleId, { id = ownNumber() }) => ({ id }) },
  deleteRule: {
    was: async (db, tournamentId, ruleId) => screenIn(await createTvStore(db).state(tournamentId), ruleId),
  },
  deletePage: {
    was: async (db, tournamentId, pageId) => pageIn(await createTvStore(db).state(tournamentId), pageId),
  },
} satisfies LinkedChanges<'tv'>

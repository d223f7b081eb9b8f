/*
 * Reads an activation's lists through the same functions with which the store checks them.
 */
import type { LinkedChanges } from '../linked/linked-changes'
import { listCodes, readLists } from './records.store'

export const recordChanges = {
  activate: {
    was: async (db, tournamentId, { codes }) => ({ lists: await readLists(db, tournamentId, listCodes(codes)) }),
  },
} satisfies LinkedChanges<'records'>

/*
 * Tells what has been decided of a ceremony that is about to be deleted, or gives an empty record
 * if its key is unknown.
 */
import type { LinkedChanges } from '../linked/linked-changes'
import { createAwardsStore, decidedOf } from './awards.store'

export const awardChanges = {
  deleteCeremony: {
    async was(db, tournamentId, { key }) {
      const { ceremonies } = await createAwardsStore(db).config(tournamentId)
      const ceremony = ceremonies.find((one) => one.key === key)
      return ceremony ? decidedOf(ceremony) : {}
    },
  },
} satisfies LinkedChanges<'awards'>

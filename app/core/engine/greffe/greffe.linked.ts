/*
 * Fills in a payment's time when the caller gives none, and reads the exemptions in force before
 * setExempt changes them.
 */
import type { LinkedChanges } from '../linked/linked-changes'
import { exemptOf } from './greffe.store'

export const greffeChanges = {
  savePayment: {
    chosen: async (_db, _tournamentId, _id, { payment }) => ({
      payment: { at: new Date().toISOString(), ...payment },
    }),
  },
  setExempt: { was: async (db, tournamentId, whom) => ({ exempt: await exemptOf(db, tournamentId, whom) }) },
} satisfies LinkedChanges<'greffe'>

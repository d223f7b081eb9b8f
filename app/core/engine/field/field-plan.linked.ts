/*
 * Tells the label that a place holds before `setBlocked` changes it, null where it is free, as
 * `was` expects it there.
 */
import type { LinkedChanges } from '../linked/linked-changes'
import { readFieldSettings } from './board.store'
import { reservationAt } from './field-settings'

export const fieldPlanChanges = {
  setBlocked: {
    async was(db, tournamentId, { session = 0, target = 0, letter = '' }) {
      const { blocked } = await readFieldSettings(db, tournamentId)
      return { label: reservationAt(blocked, { session, target, letter }) }
    },
  },
} satisfies LinkedChanges<'fieldPlan'>

/*
 * Adds to a setRules change the count of shot matches before an event is deleted, and a TfId when
 * a target face is created.
 */
import type { LinkedChanges } from '../linked/linked-changes'
import { ownNumber } from '../linked/own-number'
import { countShotWithin } from './event-edits'

export const rulesChanges = {
  setRules: {
    async was(db, tournamentId, { action, kind, id }) {
      if (!kind.endsWith('-event') || action !== 'delete') return {}
      return { shotMatches: await countShotWithin(db, tournamentId, String(id), kind === 'team-event') }
    },
    // The fields are spread last, so a TfId sent along wins.
    chosen: async (_db, _tournamentId, { action, kind, fields }) =>
      kind === 'target-face' && action === 'create' ? { fields: { TfId: ownNumber(), ...fields } } : {},
  },
} satisfies LinkedChanges<'rules'>

import type { LinkedChanges } from '../linked/linked-changes'
import { ownNumber } from '../linked/own-number'
import { countShotWithin } from './event-edits'

export const rulesChanges: LinkedChanges<'rules'> = {
  setRules: {
    async chosen(db, tournamentId, { action, kind, id, fields }) {
      if (kind === 'target-face' && action === 'create') return { fields: { TfId: ownNumber(), ...fields } }
      if (!kind.endsWith('-event') || action !== 'delete') return {}
      return { was: { shotMatches: await countShotWithin(db, tournamentId, String(id), kind === 'team-event') } }
    },
  },
}

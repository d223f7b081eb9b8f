/*
 * Works out what the linked changes to participants concern and what they find before they are
 * applied. Bulk filters are resolved to explicit ids, details are split into known and overlooked
 * fields, and status and finals get a record of the present values by entry id. All but the split
 * read the registration book first.
 */
import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import type { LinkedChanges } from '../linked/linked-changes'
import { planBulkChange, selectArchers } from './bulk-changes'
import type { DetailsChange } from './participants'
import { finalistsOf, statusesOf } from './participants.store'
import { readRegistrationBook } from './registration-book.store'
import { seenArchers } from './seen-archers'

async function entriesOf(db: Database, tournamentId: number, enIds: readonly number[]) {
  const { registrations } = await readRegistrationBook(db, tournamentId)
  return registrations.filter(({ EnId }) => enIds.includes(EnId))
}

export const participantChanges = {
  bulk: {
    /** Whom it concerns, in the order of their ranks where that decides, and what it finds there. */
    async chosen(db, tournamentId, change) {
      const book = await readRegistrationBook(db, tournamentId)
      const meant = selectArchers(book, change.filter)
      // An empty list would stand for everybody.
      if (!meant.length) return {}
      const isByRank = change.op === 'targets-from-ranking'
      // The plan is made here for its order alone; that order then travels in `params`, so it
      // stays fixed even if scores change later.
      const order = isByRank ? planBulkChange(book, meant, change).map(({ EnId }) => EnId) : undefined
      return {
        filter: { enIds: meant.map(({ EnId }) => EnId) },
        params: { ...change.params, ...(order && { order }) },
        was: seenArchers(meant),
      }
    },
    isOpenEnded: true,
  },
  saveDetails: {
    // Each field is asked about on its own. An empty value is replaced by the field's name, so {
    // email: '' } is asked as { email: 'email' } and does not pass for a missing one.
    divided({ was = {}, takenBack, ...details }, isKnown) {
      // An empty one takes away what may wait already.
      const parts = groupBy(Object.entries(details), ([name, value]) => isKnown({ [name]: value || name }))
      const changeOf = (isTaken: boolean): DetailsChange & { was: object } => {
        const fields = Object.fromEntries(parts.get(isTaken) ?? [])
        return { ...fields, was: Object.fromEntries(Object.entries(was).filter(([name]) => name in fields)) }
      }
      // A side without fields stays undefined, and `takenBack` goes with the known side alone.
      return {
        known: parts.has(true) ? { ...changeOf(true), takenBack } : undefined,
        overlooked: parts.has(false) ? changeOf(false) : undefined,
      }
    },
  },
  setStatus: {
    was: async (db, tournamentId, { enIds }) => ({ status: statusesOf(await entriesOf(db, tournamentId, enIds)) }),
  },
  setFinals: {
    async was(db, tournamentId, { changes }) {
      const ids = changes.map(({ enId }) => enId)
      return { finals: finalistsOf(await entriesOf(db, tournamentId, ids)) }
    },
  },
} satisfies LinkedChanges<'participants'>

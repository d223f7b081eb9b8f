import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import type { LinkedChanges } from '../linked/linked-changes'
import { planBulkChange, selectArchers } from './bulk-changes'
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
    divided({ was = {}, takenBack, ...details }, isKnown) {
      const withNames = (names: readonly string[]) => {
        const only = (fields: object) =>
          Object.fromEntries(Object.entries(fields).filter(([name]) => names.includes(name)))
        return { ...only(details), was: only(was) }
      }
      const parts = groupBy(Object.keys(details), (name) => isKnown(withNames([name])))
      const [known, overlooked] = [parts.get(true), parts.get(false)]
      return {
        known: known && { ...withNames(known), takenBack },
        overlooked: overlooked && withNames(overlooked),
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

/*
 * For a change of a lock and for the removal of an official, reads from the database what is
 * stored at that moment, in the shape of the `was` that the operation of the same name takes.
 */
import type { LinkedChanges } from '../linked/linked-changes'
import { lockedPhases } from '../locks/locks'
import { createLocksStore } from '../locks/locks.store'
import { createOfficialsStore } from './officials.store'

export const tournamentChanges = {
  setLock: {
    async was(db, tournamentId) {
      const { toBlock } = await createLocksStore(db).getLocks(tournamentId)
      return { locked: lockedPhases(toBlock) }
    },
  },
  deleteJudge: {
    async was(db, tournamentId, judgeId) {
      const official = await createOfficialsStore(db).getJudge(tournamentId, judgeId)
      const { license, lastName, firstName, typeId } = official
      return { license, lastName, firstName, typeId }
    },
  },
} satisfies LinkedChanges<'tournament'>

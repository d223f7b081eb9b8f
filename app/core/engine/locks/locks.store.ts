import type { Database } from '../../db/database'
import { requireSeen } from '../operations/seen'
import { rankingLock } from '../ranking/qualification-ranking.store'
import {
  describeLocks,
  isBlocked,
  type LockDescription,
  type LockedPhases,
  lockedError,
  lockedPhases,
  phaseChangeEffect,
  requirePhase,
} from './locks'

async function readToBlock(db: Database, tournamentId: number): Promise<number> {
  const [row] = await db.query<{ ToBlock: number }>('SELECT ToBlock FROM Tournament WHERE ToId = ?', [tournamentId])
  return row?.ToBlock ?? 0
}

/** Refuses a write that needs bits of a competition open, where one of them is locked. */
export async function assertUnlocked(db: Database, tournamentId: number, bits: number) {
  if (isBlocked(await readToBlock(db, tournamentId), bits)) throw lockedError(bits)
}

/** Which phases of a competition are locked. */
export function createLocksStore(db: Database) {
  const getLocks = async (tournamentId: number): Promise<LockDescription> =>
    describeLocks(await readToBlock(db, tournamentId))

  return {
    getLocks,

    async setLock(
      tournamentId: number,
      { phase, locked = false, was }: { phase: number; locked?: boolean; was?: { locked?: LockedPhases } },
    ): Promise<LockDescription> {
      const { sets, keeps } = requirePhase(phase)
      // The database changes the mask, so that two people who switch phases at once both have their way.
      const [sql, bits] = locked ? ['ToBlock | ?', sets] : ['ToBlock & ?', keeps]
      const change = `UPDATE Tournament SET ToBlock = ${sql} WHERE ToId = ?`
      // Scores on their way in come first: once a phase is locked, nothing in it changes.
      await db.exclusive(async (db) => {
        const stored = await readToBlock(db, tournamentId)
        // Others follow the phase: nobody switches them back who has not seen how they stand.
        const { next } = phaseChangeEffect(stored, phase, locked)
        requireSeen({ locked: lockedPhases(stored) }, { locked: lockedPhases(next), was })
        await db.execute(change, [bits, tournamentId])
      }, rankingLock(tournamentId))
      return getLocks(tournamentId)
    },
  }
}

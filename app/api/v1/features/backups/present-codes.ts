import { codeKey, GLOBAL_CODE } from '../../../../core/backup/backup.constants'
import type { BackupManifest } from '../../../../core/backup/manifest'
import type { Database } from '../../../../core/db/database'
import { type CodeChange, readCodeChanges } from '../../../../core/engine/tournaments/former-codes'

/** What was kept of a competition, under the code that it had then. */
type Kept = Pick<BackupManifest, 'tournamentCode' | 'lastCodeChange'>

/** As that competition stands today. */
export interface Present {
  tournamentCode: string
  /** It was deleted, and another one has changed to its code since: it would come back under this one, which is free. */
  isLost?: true
}

/**
 * The code that a competition has today. Whichever was made with the code of a deleted one counts as that one; whichever
 * only changed to it does not, and then nothing is left for the deleted one.
 */
export function presentCode(
  changes: readonly CodeChange[],
  { tournamentCode, lastCodeChange = 0 }: Kept,
): string | undefined {
  let present = tournamentCode
  let isTaken = false
  for (const { from, to, isReturn = false } of changes.filter(({ at }) => at > lastCodeChange)) {
    const leaves = codeKey(from) === codeKey(present)
    if (leaves && isTaken === isReturn) present = to
    isTaken = !leaves && (isTaken || codeKey(to) === codeKey(present))
  }
  return isTaken ? undefined : present
}

function freeCode(code: string, taken: ReadonlySet<string>) {
  for (let number = 2; ; number++) {
    const next = code.slice(0, 8 - String(number).length) + number
    if (!taken.has(next.toUpperCase())) return next
  }
}

/** Tells which competition each copy is about: most still have the code that it is filed under, which may be another's. */
export async function readPresentCodes(db: Database) {
  const rows = await db.query<{ ToCode: string }>('SELECT ToCode FROM Tournament')
  const taken = new Set(rows.map(({ ToCode }) => ToCode.toUpperCase()))
  const changes = await readCodeChanges(db)
  return (kept: Kept): Present => {
    const code = kept.tournamentCode === GLOBAL_CODE ? GLOBAL_CODE : presentCode(changes, kept)
    return code === undefined
      ? { tournamentCode: freeCode(kept.tournamentCode, taken), isLost: true }
      : { tournamentCode: code }
  }
}

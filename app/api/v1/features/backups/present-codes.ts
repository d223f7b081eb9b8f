import { codeKey, GLOBAL_CODE } from '../../../../core/backup/backup.constants'
import type { BackupManifest } from '../../../../core/backup/manifest'
import type { Database } from '../../../../core/db/database'
import { type CodeChange, readCodeChanges } from '../../../../core/engine/tournaments/former-codes'

/** What was kept of a competition, under the code that it had then. */
type Kept = Pick<BackupManifest, 'tournamentCode' | 'lastCodeChange'>

/** As that competition stands today. */
export interface Present {
  tournamentCode: string
  /** It was deleted, and another one has changed to its code since: it would come back under the one above, which is free. */
  lost?: Required<Pick<CodeChange, 'from' | 'lostAt'>>
}

/**
 * The code that a competition has today. Whichever was made with the code of a deleted one counts as that one; whichever
 * only changed to it, at `takenAt`, does not, and then nothing is left for the deleted one.
 */
export function presentCode(changes: readonly CodeChange[], { tournamentCode, lastCodeChange = 0 }: Kept) {
  let present = tournamentCode
  let takenAt: number | undefined
  for (const { at, from, to, lostAt } of changes.filter(({ at }) => at > lastCodeChange)) {
    const isFromHere = codeKey(from) === codeKey(present)
    if (isFromHere && lostAt === takenAt) [present, takenAt] = [to, undefined]
    else if (isFromHere && !lostAt) takenAt = undefined
    else if (codeKey(to) === codeKey(present)) takenAt ??= at
  }
  return { code: present, takenAt }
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
    if (kept.tournamentCode === GLOBAL_CODE) return { tournamentCode: GLOBAL_CODE }
    const { code, takenAt } = presentCode(changes, kept)
    if (!takenAt) return { tournamentCode: code }
    return { tournamentCode: freeCode(code, taken), lost: { from: code, lostAt: takenAt } }
  }
}

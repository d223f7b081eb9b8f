import type { Database } from '../../db/database'
import { codedError } from '../../errors'

/** Held while a competition takes an id or a code, so that no two get the same. */
export const CODES_LOCK = 'tournaments'

export const codeOf = (text: unknown) =>
  String(text ?? '')
    .trim()
    .toUpperCase()

/** The code by which the access rules know a competition; none when it does not exist. */
export async function tournamentCode(db: Database, tournamentId: number): Promise<string | undefined> {
  const [row] = await db.query<{ ToCode: string }>('SELECT ToCode FROM Tournament WHERE ToId = ?', [tournamentId])
  return row?.ToCode
}

/** The competition that has the code, other than the given one. */
export async function holderOf(db: Database, code: string, otherThan = 0): Promise<number | undefined> {
  const [holder] = await db.query<{ ToId: number }>(
    'SELECT ToId FROM Tournament WHERE UPPER(ToCode) = ? AND ToId <> ? ORDER BY ToId LIMIT 1',
    [code, otherThan],
  )
  return holder?.ToId
}

/** Refuses a code that a new competition, or the given one, cannot have. */
export async function requireFreeCode(db: Database, code: string, tournamentId?: number) {
  if (!/^[A-Z0-9]{1,8}$/.test(code)) throw new Error('Invalid tournament code')
  if (await holderOf(db, code, tournamentId)) {
    throw codedError('INTERNAL_ERROR', 'Tournament code already exists', { status: 500, reason: 'codeTaken' })
  }
}

import type { Database } from '../../db/database'
import { parameterTexts } from '../settings/parameters'

/** Belongs to no competition, so that none takes it back when it returns to a copy. */
export const FORMER_CODES_MODULE = 'MarwenCodes'

/** A competition has got another code. */
export interface CodeChange {
  /** In milliseconds, and later than any before, whatever the clock says. */
  at: number
  from: string
  to: string
  /** It came back from a copy: another one had changed to its code then. */
  lostAt?: number
}

const textsOf = (db: Database) => parameterTexts(db, FORMER_CODES_MODULE, 0)

/** The oldest first. */
export const readCodeChanges = async (db: Database): Promise<CodeChange[]> =>
  (await textsOf(db).list())
    .map(({ parameter, text }) => ({ at: Number.parseInt(parameter, 10), ...JSON.parse(text) }))
    .sort((one, other) => one.at - other.at)

/** Each change has a row of its own, so that nobody waits for others to note theirs. */
export async function noteCodeChange(db: Database, change: Omit<CodeChange, 'at'>) {
  const last = (await readCodeChanges(db)).at(-1)?.at ?? 0
  const at = Math.max(Date.now(), last + 1)
  await db.transaction([textsOf(db).set(`${at} ${change.to}`, JSON.stringify(change))])
}

import type { Database } from '../../db/database'
import { parameterTexts } from '../settings/parameters'

/** Belongs to no competition, so that none takes it back when it returns to a copy. */
export const FORMER_CODES_MODULE = 'MarwenCodes'

/** A competition has got another code. */
export interface CodeChange {
  /** In milliseconds. */
  at: number
  from: string
  to: string
  /** It came back from a copy, and its code had gone to another one. */
  isReturn?: true
}

const textsOf = (db: Database) => parameterTexts(db, FORMER_CODES_MODULE, 0)

/** The oldest first. */
export const readCodeChanges = async (db: Database): Promise<CodeChange[]> =>
  (await textsOf(db).list())
    .map(({ parameter, text }) => ({ at: Number.parseInt(parameter, 10), ...JSON.parse(text) }))
    .sort((one, other) => one.at - other.at)

/** Each change has a row of its own, so that nobody waits for others to note theirs. */
export const noteCodeChange = (db: Database, change: Omit<CodeChange, 'at'>) =>
  db.transaction([textsOf(db).set(`${Date.now()} ${change.to}`, JSON.stringify(change))])

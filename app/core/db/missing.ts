import { isCoded, messageOf } from '../errors'

const MARIADB_CODES = ['ER_NO_SUCH_TABLE', 'ER_BAD_FIELD_ERROR']
// Only the message reaches the page from the desktop's host.
const SQLITE_MESSAGE = /no such table|no such column|has no column named/

/** Whether a statement failed because the database lacks one of its tables or columns. */
export const isMissingTableOrColumn = (error: unknown): boolean =>
  MARIADB_CODES.some((code) => isCoded(error, code)) || SQLITE_MESSAGE.test(messageOf(error))

/** For a statement's `catch`, where another version of Ianseo may lack the table: any other failure stays one. */
export function noneWhereMissing(error: unknown): [] {
  if (!isMissingTableOrColumn(error)) throw error
  return []
}

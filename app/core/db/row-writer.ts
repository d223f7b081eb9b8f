import { groupBy } from '../collections'
import { isCoded, messageOf } from '../errors'
import { canHold } from './added-columns'
import type { Database, SqlValue } from './database'
import { currentSqlDateTime } from './date-time'
import { ZERO_DATE, ZERO_DATE_TIME, ZERO_TIME } from './schema'
import { insertRows, MAX_PARAMS, type RowValues } from './statements'
import type { LiveColumn, LiveSchema } from './table-columns'

/** What became of a row from elsewhere. */
export interface WrittenRow {
  row: RowValues
  /** Why the database has not taken it. */
  refusal?: string
}

interface PreparedRow {
  row: RowValues
  /** The columns whose default takes the place of a value, each with a comma. */
  without: string
  /** At most how long its text is in a statement, where bytes stand as two digits each. */
  length: number
}

/**
 * Writes rows that come from elsewhere into the tables as this database has them: columns that it lacks are left out,
 * and columns that it requires are filled. A row that the database refuses keeps no other from being written. Answers
 * what became of each row, in the order in which they were written; they hold then what is stored.
 */
export function createRowWriter(db: Database, columnsOf: LiveSchema, now = currentSqlDateTime()) {
  /** Writes the rows together or, where one is refused, each half by itself. */
  async function write(table: string, columns: readonly string[], rows: readonly RowValues[]): Promise<WrittenRow[]> {
    try {
      for (const { sql, params } of insertRows(table, rows, columns)) await db.execute(sql, params)
      return rows.map((row) => ({ row }))
    } catch (error) {
      if (!isRefusal(error)) throw error
      if (rows.length === 1) return [{ row: rows[0]!, refusal: messageOf(error) }]
      const middle = Math.ceil(rows.length / 2)
      const halves = [rows.slice(0, middle), rows.slice(middle)]
      return [...(await write(table, columns, halves[0]!)), ...(await write(table, columns, halves[1]!))]
    }
  }

  return async (table: string, rows: readonly RowValues[]): Promise<WrittenRow[]> => {
    const fields = columnsOf(table).map((column) => fieldOf(column, now))
    const limit = await longestStatement(db)
    const written: WrittenRow[] = []
    const prepared = rows.map((row) => prepareRow(fields, row))
    for (const [without, alike] of groupBy(prepared, (row) => row.without)) {
      const left = without.split(',')
      const names = fields.map(({ name }) => name).filter((name) => !left.includes(name))
      for (const part of names.length ? inStatements(alike, names.length) : []) {
        const isTooLong = part[0]!.length > limit
        if (isTooLong) written.push({ row: part[0]!.row, refusal: 'The database takes no row this long' })
        else
          written.push(
            ...(await write(
              table,
              names,
              part.map(({ row }) => row),
            )),
          )
      }
    }
    return written
  }
}

/** The longest statement that the database takes: MariaDB hangs up on whoever sends a longer one. */
async function longestStatement(db: Database): Promise<number> {
  if (db.dialect === 'sqlite') return Number.POSITIVE_INFINITY
  const [answer] = await db.query<{ length: number }>('SELECT @@max_allowed_packet AS length')
  return answer!.length
}

const STATEMENT_LENGTH = 200_000

/** The rows by the statements that write them; a long row has one of its own. */
function inStatements(rows: readonly PreparedRow[], columns: number): PreparedRow[][] {
  const parts: PreparedRow[][] = []
  let room = 0
  for (const row of rows) {
    if (row.length > room || (parts.at(-1)!.length + 1) * columns > MAX_PARAMS) {
      parts.push([])
      room = STATEMENT_LENGTH
    }
    parts.at(-1)!.push(row)
    room -= row.length
  }
  return parts
}

/** Errors that concern a row, not the database: constraints, and values that a column cannot hold. */
function isRefusal(error: unknown) {
  if (!isCoded(error)) return false
  const { sqlState = '' } = error as { sqlState?: string }
  return /^SQLITE_(CONSTRAINT|MISMATCH|TOOBIG)/.test(error.code) || /^(2[123]|45)/.test(sqlState)
}

const HOLDS_NUMBERS = /int|numeric|decimal|float|double|real|bit/
const isNumeric = (text: string) => text.trim() !== '' && Number.isFinite(Number(text))

interface Field {
  name: string
  /** What the column takes for a value of the row: nothing where its own default takes the place of it. */
  take(value: SqlValue | undefined, row: RowValues): SqlValue | undefined
}

function fieldOf(column: LiveColumn, now: string): Field {
  const { name, type, nullable, required, key } = column
  if (name === 'EnMainInfoUpdate') return { name, take: (_value, row) => lastChangeOf(row, now) }
  const isTime = ENTRY_TIMES.includes(name)
  const holdsNumbers = HOLDS_NUMBERS.test(type)
  // A row that comes without its key is numbered by the database.
  const filling = required && !key ? fallbackValueForColumn(column, now) : undefined
  return {
    name,
    take(value) {
      if (value === undefined || (value === null && !nullable) || !canHold(column, value)) return filling
      if (isTime) return normalizeSqlDateTime(value, ZERO_DATE_TIME)
      if (typeof value === 'boolean') return Number(value)
      // MariaDB reads a number out of any text; SQLite would keep a text that is none.
      return holdsNumbers && typeof value === 'string' && !isNumeric(value) ? 0 : value
    },
  }
}

/** Gives the row the values that its table takes. */
function prepareRow(fields: readonly Field[], row: RowValues): PreparedRow {
  let without = ''
  let length = 0
  for (const { name, take } of fields) {
    const given = row[name]
    const value = take(given, row)
    if (value === undefined) without += `${name},`
    else if (value !== given) row[name] = value
    length += typeof value === 'string' || value instanceof Uint8Array ? 2 * value.length + 4 : 24
  }
  return { row, without, length }
}

function fallbackValueForColumn({ type }: LiveColumn, now: string): SqlValue {
  if (HOLDS_NUMBERS.test(type)) return 0
  return /date|time|year/.test(type) ? now : ''
}

/** When an entry changed last, as far as one of its times says. */
const ENTRY_TIMES = ['EnMainInfoUpdate', 'EnTimestamp', 'EnLueTimeStamp', 'EnBadgePrinted']
const lastChangeOf = (row: RowValues, now: string) =>
  normalizeSqlDateTime(ENTRY_TIMES.map((time) => row[time]).find(Boolean), now)

/** The value as a date with its time, or `otherwise` where it holds none. */
function normalizeSqlDateTime(value: SqlValue | undefined, otherwise: string): string {
  const text = String(value ?? '').trim()
  if (!text || text === ZERO_DATE || text === ZERO_DATE_TIME) return otherwise
  return /^\d{4}-\d\d-\d\d$/.test(text) ? `${text} ${ZERO_TIME}` : text
}

import type { Database, SqlValue, Statement } from './database'
import { currentSqlDateTime } from './date-time'
import { ZERO_DATE, ZERO_DATE_TIME, ZERO_TIME } from './schema'
import { insertRow, type RowValues, upsertRow } from './statements'
import { type LiveColumn, tableColumns } from './table-columns'

const ENTRY_TIMES = ['EnMainInfoUpdate', 'EnTimestamp', 'EnLueTimeStamp', 'EnBadgePrinted']

/**
 * Writes rows that come from elsewhere into the tables as this database has them: columns that it lacks are left out,
 * and columns that it requires are filled. Each write answers the new row's id, or 0 where nothing was written.
 */
export function createRowWriter(db: Database, now = currentSqlDateTime) {
  const known = new Map<string, Promise<LiveColumn[]>>()

  async function write(table: string, row: RowValues, statementFor: (row: RowValues, keys: string[]) => Statement) {
    if (!known.has(table)) known.set(table, tableColumns(db, table))
    const columns = (await known.get(table)) ?? []
    const prepared = prepareRowForWrite(columns, row, now())
    if (!Object.keys(prepared).length) return 0
    const keys = columns.filter(({ name, key }) => key && name in prepared).map(({ name }) => name)
    const { sql, params } = statementFor(prepared, keys)
    return (await db.execute(sql, params)).lastInsertRowid
  }

  return {
    insert: (table: string, row: RowValues) => write(table, row, (prepared) => insertRow(table, prepared)),

    /** Takes the place of a row with the same key. */
    replace: (table: string, row: RowValues) => write(table, row, (prepared) => replaceRow(table, prepared)),

    /** Updates the row with the same primary key, where there is one. */
    upsert: (table: string, row: RowValues) =>
      write(table, row, (prepared, keys) =>
        keys.length ? upsertRow(db.dialect, table, prepared, keys) : insertRow(table, prepared),
      ),
  }
}

function replaceRow(table: string, row: RowValues): Statement {
  const { sql, params } = insertRow(table, row)
  return { sql: sql.replace('INSERT', 'REPLACE'), params }
}

function prepareRowForWrite(columns: readonly LiveColumn[], source: RowValues, now: string): RowValues {
  const row: RowValues = {}
  for (const { name, type, required, key } of columns) {
    if (name in source) row[name] = storedValue(name, type, source[name], now)
    // A row that comes without its key is numbered by the database.
    else if (required && !key) row[name] = fallbackValueForColumn(name, type, source, now)
  }
  return row
}

function storedValue(name: string, type: string, value: SqlValue = null, now: string): SqlValue {
  if (ENTRY_TIMES.includes(name)) return normalizeSqlDateTime(value, name === 'EnBadgePrinted' ? ZERO_DATE_TIME : now)
  return value === '' && type.includes('int') ? 0 : value
}

function fallbackValueForColumn(name: string, type: string, source: RowValues, now: string): SqlValue {
  if (name === 'EnMainInfoUpdate') {
    const times = ENTRY_TIMES.map((time) => source[time])
    return normalizeSqlDateTime(times.find(Boolean), now)
  }
  if (/int|numeric|decimal|float|double|real|bit/.test(type)) return 0
  return /date|time|year/.test(type) ? now : ''
}

/** The value as a date with its time, or `otherwise` where it holds none. */
function normalizeSqlDateTime(value: SqlValue | undefined, otherwise: string): string {
  const text = String(value ?? '').trim()
  if (!text || text === ZERO_DATE || text === ZERO_DATE_TIME) return otherwise
  return /^\d{4}-\d\d-\d\d$/.test(text) ? `${text} ${ZERO_TIME}` : text
}

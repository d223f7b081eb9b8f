import { sum } from '../../collections'
import type { WrittenRow } from '../../db/row-writer'
import { REPORTED } from './import-tables'

export interface TableReport {
  /** How many rows the file has for it. */
  total: number
  imported: number
  skipped: number
  /** Why rows were refused, as far as the database says. */
  errors: { message: string }[]
  /** Columns that the file fills and the database cannot have. */
  lostColumns?: string[]
}

/** What an import took over and what not. */
export interface ImportReport {
  summary: { tables: number; rowsImported: number; rowsSkipped: number; errors: number; durationMs: number }
  tables: Record<string, TableReport>
}

/** Nobody reads more; a broken file may have any number. */
const MOST_ERRORS = 20

/** Reports on a table, of whose rows the database was given some. */
export function reportTable(total: number, written: readonly WrittenRow[], lostColumns: string[] = []): TableReport {
  const refusals = written.flatMap(({ refusal }) => refusal ?? [])
  const imported = written.length - refusals.length
  return {
    total,
    imported,
    skipped: total - imported,
    errors: refusals.slice(0, MOST_ERRORS).map((message) => ({ message })),
    ...(lostColumns.length && { lostColumns }),
  }
}

/** A table of whose rows nothing was taken, with the reason. */
export const reportLoss = (total: number, message: string): TableReport => ({
  total,
  imported: 0,
  skipped: total,
  errors: [{ message }],
})

/** The report on an import that began at `start`, by the clock of `performance`. */
export function summarize(reports: Readonly<Record<string, TableReport>>, start: number): ImportReport {
  const shown = Object.entries(reports).filter(([table, { total }]) => total || REPORTED.includes(table))
  const tables = shown.map(([, report]) => report)
  return {
    summary: {
      tables: tables.length,
      rowsImported: sum(tables.map(({ imported }) => imported)),
      rowsSkipped: sum(tables.map(({ skipped }) => skipped)),
      errors: sum(tables.map(({ errors }) => errors.length)),
      durationMs: Math.round(performance.now() - start),
    },
    tables: Object.fromEntries(shown),
  }
}

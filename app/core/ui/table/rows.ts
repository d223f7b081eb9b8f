import type { I18n } from '../../i18n/i18n'
import type { Html } from '../html'

/** What stands in a cell, and what its column is sorted by. */
type Value = string | number | null | undefined

export interface Column<Row> {
  id: string
  label: string
  value: (row: Row) => Value
  /** What the search finds besides the value. */
  searched?: (row: Row) => string
  /** Drawn in place of the value, on one line. */
  draw?: (row: Row) => Html
  /** In `em`. */
  width?: number
  /** Names and clubs share the room that is left, in proportion to their width; the first column always does. */
  grows?: boolean
  /** Figures stand to the right. */
  numeric?: boolean
  /** Where it stands on a phone's card: below the name, unless it is said here. A tablet hides what a phone does. */
  onPhone?: 'beside-name' | 'hidden'
}

/** What the user has made of a table; the screen keeps it. */
export interface TableState {
  /** The order in which the rows are given, when absent. */
  sort?: { column: string; descending: boolean }
  query: string
  selected: Set<string | number>
}

export const createTableState = (sort?: string): TableState => ({
  sort: sort ? { column: sort, descending: false } : undefined,
  query: '',
  selected: new Set(),
})

const isBlank = (value: Value) => value === null || value === undefined || value === ''

/** The rows in the page's language; those without a value come last, whichever way the others are sorted. */
export function sortRows<Row>(
  rows: readonly Row[],
  columns: readonly Column<Row>[],
  sort: TableState['sort'],
  locale: ReturnType<I18n['getLocale']>,
): readonly Row[] {
  const column = columns.find(({ id }) => id === sort?.column)
  if (!column) return rows
  const { compare } = new Intl.Collator(locale, { numeric: true })
  const direction = sort?.descending ? -1 : 1
  return rows
    .map((row) => ({ row, value: column.value(row) }))
    .sort(({ value: one }, { value: other }) => {
      if (isBlank(one) || isBlank(other)) return Number(isBlank(one)) - Number(isBlank(other))
      if (typeof one === 'number' && typeof other === 'number') return direction * (one - other)
      return direction * compare(String(one), String(other))
    })
    .map(({ row }) => row)
}

/** The items from one to the other, both included, whichever stands first. */
export function between<Item>(items: readonly Item[], one: Item, other: Item): Item[] {
  const [start = 0, end = 0] = [items.indexOf(one), items.indexOf(other)].sort((a, b) => a - b)
  return items.slice(start, end + 1)
}

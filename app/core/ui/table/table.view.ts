import previousIcon from 'lucide-static/icons/chevron-left.svg?raw'
import nextIcon from 'lucide-static/icons/chevron-right.svg?raw'
import firstIcon from 'lucide-static/icons/chevrons-left.svg?raw'
import lastIcon from 'lucide-static/icons/chevrons-right.svg?raw'
import cross from 'lucide-static/icons/x.svg?raw'
import { sum } from '../../collections'
import type { I18n } from '../../i18n/i18n'
import type { ActionEntry, ActionItem } from '../actions-menu/action-items'
import { type Html, html } from '../html'
import { icon } from '../icons/icons'
import type { Column, TableState } from './rows'

export type RowId = string | number

/** Of rows that are too many to be at hand, the table shows a page in the order in which it comes. */
export interface Pages {
  /** Counted from 1. */
  page: number
  /** How many rows a page has, and how many there are on all of them. */
  limit: number
  total: number
  show: (page: number) => unknown
}

/** A table as its screen describes it. */
export interface Table<Row> {
  i18n: Pick<I18n, 't' | 'getLocale'>
  label: string
  /** Made by `createTableState`, and kept by the screen. */
  state: TableState
  rows: readonly Row[]
  idOf: (row: Row) => RowId
  /** The first one names the row, and stays in sight while the others scroll sideways. */
  columns: readonly Column<Row>[]
  /** Whether a row passes the screen's own filters; the search comes on top. */
  isListed?: (row: Row) => boolean
  /** What a click on a row does. */
  open?: (row: Row) => void
  /** The menu at the end of a row. */
  rowActions?: (row: Row) => ActionEntry[]
  /** What can be done with many rows at once; with this, rows can be ticked. */
  actions?: (rows: Row[]) => ActionItem[]
  /** In place of the rows, while there are none. */
  empty?: Html
  /** With this, the rows are one page of many. */
  pages?: Pages
}

/** Every row has the same tracks, whatever stands in it, so that none needs to know the others. */
export function layoutOf<Row>({ columns, actions, rowActions }: Table<Row>): Record<string, string> {
  const [tick, more] = [actions ? 'var(--tick)' : '', rowActions ? 'var(--more)' : '']
  function measure(shown: readonly Column<Row>[]) {
    const widths = shown.map(({ width, numeric }) => width ?? (numeric ? 5.5 : 8))
    const tracks = widths.map((width, at) =>
      !at || shown[at]!.grows ? `minmax(${width}em, ${width}fr)` : `${width}em`,
    )
    return [`${tick} ${tracks.join(' ')} ${more}`, `calc(${sum(widths)}em + ${tick || '0px'} + ${more || '0px'})`]
  }
  const [all, leastForAll] = measure(columns)
  const [few, leastForFew] = measure(columns.filter(({ onPhone }) => onPhone !== 'hidden'))
  return {
    '--columns': all!,
    '--least-width': leastForAll!,
    '--few-columns': few!,
    '--few-least-width': leastForFew!,
    '--fields': String(columns.length),
  }
}

const classOf = <Row>({ numeric, onPhone }: Column<Row>) =>
  [numeric && 'mw-num', onPhone && `is-${onPhone}`].filter(Boolean).join(' ')

export function renderHead<Row>({ columns, state: { sort }, actions, rowActions, pages, i18n }: Table<Row>): Html {
  const directionOf = (id: string) => (sort?.column !== id ? 'none' : sort.descending ? 'descending' : 'ascending')
  return html`
    <tr role="row" data-sort-label="${i18n.t('table.sortBy', 'Sort by')}">
      ${actions && html`<td class="mw-datatable__tick" role="cell"><label class="mw-check"><input type="checkbox" data-role="tick-all" aria-label="${i18n.t('table.tickAll', 'Select all that are shown')}"></label></td>`}
      ${columns.map((column) =>
        pages
          ? html`<th class="${classOf(column)}" role="columnheader" scope="col"><span>${column.label}</span></th>`
          : html`
          <th class="${classOf(column)}" role="columnheader" scope="col" aria-sort="${directionOf(column.id)}">
            <button type="button" data-sort="${column.id}">${column.label}</button>
          </th>`,
      )}
      ${rowActions && html`<td class="mw-datatable__more" role="cell"></td>`}
    </tr>`
}

/** The cells of a row. Written without blanks between them: there may be thousands. */
export function renderRow<Row>(row: Row, { columns, actions, rowActions, open, i18n }: Table<Row>): Html {
  const name = columns[0]!.value(row)
  const cells = columns.map((column, position) => {
    const content = column.draw?.(row) ?? column.value(row)
    if (position) {
      return html`<td class="${classOf(column)}" role="cell"${column.numeric && html` data-label="${column.label}"`}>${content}</td>`
    }
    const title = open ? html`<button type="button" data-role="open" tabindex="-1">${content}</button>` : content
    return html`<th role="rowheader" scope="row">${title}</th>`
  })
  const tick = html`<td class="mw-datatable__tick" role="cell"><label class="mw-check"><input type="checkbox" data-role="tick" tabindex="-1" aria-label="${name}"></label></td>`
  const more = html`<td class="mw-datatable__more" role="cell"><button type="button" data-role="more" tabindex="-1" aria-haspopup="menu" aria-expanded="false" aria-label="${i18n.t('common.actions.more', 'More actions')}: ${name}"></button></td>`
  return html`${actions && tick}${cells}${rowActions && more}`
}

interface Figures {
  shown: number
  total: number
  ticked: number
  /** Ticked, but hidden by the search or a filter. */
  tickedHidden: number
}

/** Which rows of how many the page shows, and the ways to the others. */
export function renderPages({ t, getLocale }: Table<unknown>['i18n'], { page, limit, total }: Pages): Html {
  const { format } = new Intl.NumberFormat(getLocale())
  const last = Math.max(1, Math.ceil(total / limit))
  const range = { start: format(total && (page - 1) * limit + 1), end: format(Math.min(total, page * limit)) }
  const button = (to: number, label: string, drawing: string) => html`
    <button class="mw-btn mw-btn--ghost mw-btn--icon mw-btn--small" type="button" data-page="${to}" aria-label="${label}" title="${label}" ${(to === page || to < 1 || to > last) && html`disabled`}>${icon(drawing)}</button>`
  return html`
    <span role="status">${t('table.range', { ...range, total: format(total) }, '{start}–{end} of {total}')}</span>
    ${button(1, t('table.firstPage', 'First page'), firstIcon)}
    ${button(page - 1, t('table.previousPage', 'Previous page'), previousIcon)}
    <span class="mw-num">${format(page)} / ${format(last)}</span>
    ${button(page + 1, t('table.nextPage', 'Next page'), nextIcon)}
    ${button(last, t('table.lastPage', 'Last page'), lastIcon)}`
}

/** How many rows there are, or what can be done with those that are ticked. */
export function renderFoot({ t, getLocale }: Table<unknown>['i18n'], figures: Figures, actions: ActionItem[]): Html {
  const { format } = new Intl.NumberFormat(getLocale())
  const [shown, total, ticked, hidden] = [figures.shown, figures.total, figures.ticked, figures.tickedHidden].map(
    format,
  )
  if (!figures.ticked)
    return html`<span role="status">${t('table.shown', { shown, total }, '{shown} of {total}')}</span>`
  const untick = t('table.untick', 'Clear selection')
  return html`
    <button class="mw-btn mw-btn--ghost mw-btn--small mw-btn--icon" type="button" data-role="untick" aria-label="${untick}" title="${untick}">${icon(cross)}</button>
    <span role="status">
      ${t('table.ticked', { ticked }, '{ticked} selected')}
      ${figures.tickedHidden > 0 && t('table.tickedHidden', { hidden }, '({hidden} not shown)')}
    </span>
    ${actions.map(
      ({ id, label, icon: drawing, danger, disabled }) => html`
        <button class="mw-btn mw-btn--small ${danger ? 'mw-btn--danger' : 'mw-btn--secondary'}" type="button" data-action="${id}" ${disabled && html`disabled`}>
          ${drawing && icon(drawing)}${label}
        </button>`,
    )}`
}

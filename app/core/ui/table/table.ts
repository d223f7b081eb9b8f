import searchIcon from 'lucide-static/icons/search-x.svg?raw'
import { normalizeSearchText, searchFor } from '../../search'
import { createMenu } from '../actions-menu/menu'
import { find, on, redraw } from '../dom'
import { emptyState } from '../empty-state'
import { html } from '../html'
import { icon } from '../icons/icons'
import { createItems, setChildren } from '../items'
import { placeBeside } from '../placement'
import { between, sortRows } from './rows'
import { layoutOf, type RowId, renderFoot, renderHead, renderPages, renderRow, type Table } from './table.view'

interface Entry<Row> {
  id: RowId
  row: Row
  element: HTMLElement
  text: string
  /** The text as the search compares it. */
  searched: string
}

/** The browser lays out this many rows together, and leaves out the groups that are not in sight. */
const GROUP = 25

const CONTROLS = '[tabindex]'

/**
 * A table of people or scores, quick with thousands of rows. A screen marks its place, and describes the table whenever
 * it is drawn:
 *
 *   <div data-role="archers" data-kept></div>
 *
 *   const table = createTable(find(root, 'archers'), () => ({
 *     i18n: vm.i18n,
 *     label: t('archers.title', 'Archers'),
 *     state: vm.table,
 *     rows: vm.archers,
 *     idOf: ({ EnId }) => EnId,
 *     columns: [{ id: 'name', label: t('archers.name', 'Name'), value: nameOf }, …],
 *   }))
 *   on(root, 'input', '[data-role=search]', ({ value }) => table.search(value))
 *   vm.onChange(table.redraw)
 *
 * All rows that are found stand in the page, for the browser's own search, for paper and for screen readers. Tab enters
 * the rows once, and arrows lead from one to the next; what a column draws to be clicked takes `tabindex="-1"` for that.
 */
export function createTable<Row>(place: HTMLElement, describe: () => Table<Row>) {
  place.classList.add('mw-datatable')
  place.innerHTML = html`
    <div class="mw-datatable__box">
      <div class="mw-frame mw-frame--cards mw-datatable__frame">
        <table role="table"><thead role="rowgroup" data-role="head"></thead></table>
        <div data-role="none"></div>
      </div>
      <div class="mw-datatable__foot" data-role="foot"></div>
    </div>`.toString()
  const element = place.querySelector('table')!
  const items = createItems<RowId>('tr')
  const entryOf = new WeakMap<Element, Entry<Row>>()

  let table = describe()
  let entries: Entry<Row>[] = []
  let shown: Entry<Row>[] = []
  /** The row that Tab leads to. */
  let current: Entry<Row> | undefined
  /** The row from which Shift ticks. */
  let lastTicked: RowId | undefined
  let menuRow: Row | undefined

  const menu = createMenu(place, {
    label: () => table.i18n.t('common.actions.more', 'More actions'),
    getItems: () => (menuRow && table.rowActions?.(menuRow)) ?? [],
    place: (menu, button) => placeBeside(menu, button, 'right'),
  })

  const isTicked = ({ id }: Entry<Row>) => table.state.selected.has(id)
  const controlsOf = (entry?: Entry<Row>) => [...(entry?.element.querySelectorAll<HTMLElement>(CONTROLS) ?? [])]
  const rowOf = (inside: Element) => entryOf.get(inside.closest('tr')!)!

  function drawRows() {
    const { rows, columns, state, idOf, i18n } = table
    const sorted = sortRows(rows, columns, state.sort, i18n.getLocale())
    const elements = items.draw(sorted.map((row) => [idOf(row), renderRow(row, table)]))
    entries = sorted.map((row, position) => {
      const element = elements[position]!
      const text = columns.flatMap(({ value, searched }) => [value(row), searched?.(row)]).join(' ')
      const before = entryOf.get(element)
      const searched = before?.text === text ? before.searched : normalizeSearchText(text)
      const entry = { id: idOf(row), row, element, text, searched }
      entryOf.set(element, entry)
      return entry
    })
  }

  /** Puts the rows that are found into the page. */
  function list() {
    const { isListed = () => true, state, empty, i18n } = table
    const isFound = searchFor(state.query)
    shown = entries.filter(({ row, searched }) => isListed(row) && isFound(searched))

    const groups = [...element.tBodies]
    for (let group = 0; group < Math.max(groups.length, shown.length / GROUP); group++) {
      const rows = shown.slice(group * GROUP, (group + 1) * GROUP)
      const body = groups[group] ?? element.createTBody()
      body.role = 'rowgroup'
      body.hidden = !rows.length
      body.style.setProperty('--rows', String(rows.length))
      setChildren(
        body,
        rows.map((entry) => entry.element),
      )
    }

    const none = entries.length
      ? emptyState({ icon: icon(searchIcon), title: i18n.t('table.noneFound', 'Nothing matches the search.') })
      : empty
    redraw(find(place, 'none'), html`${!shown.length && none}`)
    setCurrent(shown.find(({ id }) => id === current?.id) ?? shown[0])
    mark()
  }

  function setCurrent(entry: Entry<Row> | undefined) {
    for (const control of controlsOf(current)) control.tabIndex = -1
    for (const control of controlsOf(entry)) control.tabIndex = 0
    current = entry
  }

  /** Shows which rows are ticked, and what can be done with them. */
  function mark() {
    const { actions, i18n } = table
    const ticked = actions ? entries.filter(isTicked) : []
    const tickedShown = shown.filter(isTicked).length
    if (actions) {
      for (const entry of shown) {
        const { element } = entry
        if (!isTicked(entry) && element.ariaSelected !== 'true') continue
        const tick = find<HTMLInputElement>(element, 'tick')
        element.ariaSelected = String(isTicked(entry))
        tick.checked = tick.defaultChecked = isTicked(entry)
      }
      const all = find<HTMLInputElement>(place, 'tick-all')
      all.checked = all.defaultChecked = tickedShown > 0 && tickedShown === shown.length
      all.indeterminate = tickedShown > 0 && tickedShown < shown.length
    }
    const figures = {
      shown: shown.length,
      total: entries.length,
      ticked: ticked.length,
      tickedHidden: ticked.length - tickedShown,
    }
    const foot = find(place, 'foot')
    foot.classList.toggle('is-ticked', ticked.length > 0)
    redraw(
      foot,
      table.pages && !ticked.length
        ? renderPages(i18n, table.pages)
        : renderFoot(i18n, figures, ticked.length ? actions!(ticked.map(({ row }) => row)) : []),
    )
  }

  function tick(ticked: readonly Entry<Row>[], isOn: boolean) {
    const { selected } = table.state
    for (const { id } of ticked) isOn ? selected.add(id) : selected.delete(id)
    mark()
  }

  function redrawTable() {
    const hadFocus = place.contains(document.activeElement)
    const focused = shown.findIndex(({ element }) => element.contains(document.activeElement))
    table = describe()
    element.ariaLabel = table.label
    for (const [name, value] of Object.entries(layoutOf(table))) element.style.setProperty(name, value)
    redraw(find(place, 'head'), renderHead(table))
    drawRows()
    list()
    menu.render()
    // Whoever takes a row away by keyboard goes on at the next one.
    if (hadFocus && !place.contains(document.activeElement)) {
      controlsOf(focused < 0 ? shown[0] : (shown[focused] ?? shown.at(-1)))[0]?.focus()
    }
  }

  /** What is looked for stands at the top. */
  function showTop() {
    setCurrent(shown[0])
    place.querySelector('.mw-datatable__frame')!.scrollTop = 0
    if (place.getBoundingClientRect().top < 0) place.scrollIntoView()
  }

  on(place, 'click', '[data-sort]', ({ dataset: { sort: column = '' } }) => {
    const { sort } = table.state
    table.state.sort = { column, descending: sort?.column === column && !sort.descending }
    redrawTable()
    showTop()
  })
  on(place, 'click', '[data-role=tick-all]', ({ checked }) => tick(shown, checked))
  on(place, 'click', '[data-role=tick]', (box, event) => {
    const entry = rowOf(box)
    const from = event.shiftKey && shown.find(({ id }) => id === lastTicked)
    tick(from ? between(shown, from, entry) : [entry], box.checked)
    lastTicked = entry.id
  })
  on(place, 'click', '[data-page]', async ({ dataset }) => {
    await table.pages?.show(Number(dataset.page))
    showTop()
  })
  on(place, 'click', '[data-role=untick]', () => {
    tick(entries, false)
    find(place, 'tick-all').focus()
  })
  on(place, 'click', '[data-action]', async ({ dataset }) => {
    const ticked = entries.filter(isTicked).map(({ row }) => row)
    await table
      .actions?.(ticked)
      .find(({ id }) => id === dataset.action)
      ?.handler?.()
  })
  on<HTMLElement>(place, 'click', '[data-role=more]', (button) => {
    menuRow = rowOf(button).row
    menu.toggle(button)
  })
  on<HTMLElement>(place, 'click', 'tbody tr', (row, { target }) => {
    const control = (target as Element).closest('a, button, input, label, select')
    const isText = getSelection()?.type === 'Range'
    if (control ? control.matches('[data-role=open]') : !isText) table.open?.(rowOf(row).row)
  })

  // What a narrow column cuts off.
  on<HTMLElement>(place, 'pointerover', 'tbody :is(th, td)', (cell) => {
    cell.title = cell.scrollWidth > cell.clientWidth ? cell.textContent! : ''
  })

  on<HTMLElement>(place, 'focusin', 'tbody tr', (row) => setCurrent(entryOf.get(row)))
  on<HTMLElement, 'keydown'>(place, 'keydown', `tbody ${CONTROLS}`, (control, event) => {
    const step = Number(event.key === 'ArrowDown') - Number(event.key === 'ArrowUp')
    if (!step || control.matches('select, textarea, input:not([type=checkbox])')) return
    event.preventDefault()
    const row = rowOf(control)
    controlsOf(shown[shown.indexOf(row) + step])[controlsOf(row).indexOf(control)]?.focus()
  })

  redrawTable()
  return {
    /** Draws what has changed since the last time. */
    redraw: redrawTable,
    /** How many rows are found. */
    count: () => shown.length,
    /** Shows only the rows in which all words are found. */
    search(query: string) {
      table.state.query = query
      list()
      showTop()
    },
  }
}

/*
 * Shows a table of 500 sample archers with search, state filters, and actions on one row or on
 * several. What the table needs to know lives in the screen object, which the options callback
 * reads. Handlers change that object or an archer in it and then ask the table to redraw. The
 * filter buttons are drawn separately, so a change of filter has to redraw both.
 */
import pencil from 'lucide-static/icons/pencil.svg?raw'
import magnifier from 'lucide-static/icons/search.svg?raw'
import bin from 'lucide-static/icons/trash-2.svg?raw'
import { find, on, redraw } from '../../core/ui/dom'
import { html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { createTableState } from '../../core/ui/table/rows'
import { createTable } from '../../core/ui/table/table'
import { createArchers, type SampleArcher } from './archers'
import type { DesignViewModel } from './design.vm'

/**
 * The keys match the archer states and the labels in bind; a new state needs an entry in both.
 */
const TONES = { present: 'success', toPay: 'warning', withdrawn: 'danger' }

export const render = ({ i18n: { t } }: DesignViewModel) => html`
  <div class="mw-toolbar">
    <label class="mw-search">
      ${icon(magnifier)}
      <input class="mw-input" type="search" data-role="search" placeholder="${t('design.sample.search', 'Search archers')}">
    </label>
    <div class="mw-row" data-role="filters"></div>
  </div>
  <section class="mw-card mw-card--flush mw-fill">
    <div data-role="archers" data-kept></div>
  </section>`

export function bind(root: HTMLElement, { i18n, toastService }: DesignViewModel) {
  const { t } = i18n
  const states = {
    present: t('design.sample.present', 'Present'),
    toPay: t('design.sample.toPay', 'To pay'),
    withdrawn: t('design.sample.withdrawn', 'Withdrawn'),
  }
  // An empty state means that no filter is on.
  const screen = { archers: createArchers(500), table: createTableState('name'), state: '' }

  // Compares archers by identity, so it must be given the objects from the list and not copies.
  // The list is replaced, and the options callback picks up the new one.
  function remove(removed: SampleArcher[]) {
    screen.archers = screen.archers.filter((archer) => !removed.includes(archer))
    table.redraw()
  }

  // The options come from a function, so that screen.archers is looked up afresh after remove has
  // replaced it.
  const table = createTable(find(root, 'archers'), () => ({
    i18n,
    label: t('design.sample.archers', 'Archers'),
    state: screen.table,
    rows: screen.archers,
    idOf: ({ id }) => id,
    // With no filter each archer passes; with toPay only those in that state do.
    isListed: ({ state }) => !screen.state || state === screen.state,
    columns: [
      { id: 'name', label: t('design.sample.archer', 'Archer'), value: ({ name }) => name, width: 13 },
      { id: 'target', label: t('design.sample.target', 'Target'), value: ({ target }) => target, width: 5 },
      { id: 'category', label: t('design.sample.category', 'Category'), value: ({ category }) => category, width: 6 },
      { id: 'club', label: t('design.sample.club', 'Club'), value: ({ club }) => club, width: 12, grows: true },
      {
        id: 'licence',
        label: t('design.sample.licence', 'Licence'),
        value: ({ licence }) => licence,
        onPhone: 'hidden',
      },
      {
        id: 'state',
        label: t('design.sample.state', 'State'),
        // The value is the translated label, the same words that the pill shows, not the internal
        // key.
        value: ({ state }) => states[state],
        draw: ({ state }) => html`<span class="mw-pill mw-pill--${TONES[state]}">${states[state]}</span>`,
        onPhone: 'hidden',
      },
      {
        id: 'score',
        label: t('design.sample.score', 'Score'),
        value: ({ score }) => score,
        numeric: true,
        onPhone: 'beside-name',
      },
      { id: 'tens', label: '10', value: ({ tens }) => tens, numeric: true, width: 4, onPhone: 'hidden' },
    ],
    open: ({ name, target }) => toastService.info(name, target),
    rowActions: (archer) => [
      {
        id: 'withdraw',
        label: t('design.sample.withdraw', 'Withdraw'),
        icon: pencil,
        handler() {
          // The archer is changed in place. With the filter on present, it no longer meets
          // isListed afterwards.
          archer.state = 'withdrawn'
          table.redraw()
        },
      },
      { type: 'separator' },
      {
        id: 'delete',
        label: t('design.sample.delete', 'Delete'),
        icon: bin,
        danger: true,
        handler: () => remove([archer]),
      },
    ],
    // Here the handler gets a list of archers, whereas the row action wraps its single one in an
    // array for the same remove.
    actions: (archers) => [
      {
        id: 'delete',
        label: t('design.sample.delete', 'Delete'),
        icon: bin,
        danger: true,
        handler: () => remove(archers),
      },
    ],
  }))

  // Draws a button per state and marks the chosen one as pressed; it runs once at the start and
  // after each change of filter.
  function drawFilters() {
    redraw(
      find(root, 'filters'),
      html`${Object.entries(states).map(
        ([state, label]) =>
          html`<button class="mw-chip" type="button" data-state="${state}" aria-pressed="${String(screen.state === state)}">${label}</button>`,
      )}`,
    )
  }
  drawFilters()
  on(root, 'input', '[data-role=search]', ({ value }) => table.search(value))
  on(root, 'click', '[data-state]', ({ dataset: { state = '' } }) => {
    // Pressing toPay with no filter sets it, pressing it again returns to the empty string, and
    // pressing present instead switches over. At most one filter is on.
    screen.state = screen.state === state ? '' : state
    drawFilters()
    table.redraw()
  })
}

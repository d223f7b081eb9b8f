/*
 * Shows the list of archers with search, paging, editing, deletion and import, and ties these
 * controls to the view model. `render` lays out the page with empty places for the table and for a
 * failure; `bind` then builds the table and sets the listeners. Whatever reads the list anew
 * passes its promise through `follow`, which waits until the state has been updated and then
 * redraws the notice and the table.
 */
import importIcon from 'lucide-static/icons/import.svg?raw'
import pencilIcon from 'lucide-static/icons/pencil.svg?raw'
import plusIcon from 'lucide-static/icons/plus.svg?raw'
import searchIcon from 'lucide-static/icons/search-x.svg?raw'
import binIcon from 'lucide-static/icons/trash-2.svg?raw'
import { dayOf } from '../../core/days'
import { archerFileOperations } from '../../core/engine/archers/archer-files.operations'
import { archerOperations } from '../../core/engine/archers/archers.operations'
import { licenceOf } from '../../core/engine/names'
import { failureText } from '../../core/i18n/failures'
import { writeDay } from '../../core/i18n/typed'
import { takeAction } from '../../core/ui/address-action'
import { find, on, redraw } from '../../core/ui/dom'
import { emptyState } from '../../core/ui/empty-state'
import { type Html, html } from '../../core/ui/html'
import { icon, renderIcon } from '../../core/ui/icons/icons'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import { pageHeader } from '../../core/ui/page-header'
import { searchField } from '../../core/ui/search-field'
import { createTableState } from '../../core/ui/table/rows'
import { createTable } from '../../core/ui/table/table'
import { openArcher } from './archer-dialog'
import { type ArchersViewModel, nameOf, type ShownArcher } from './archers.vm'
import { openImport } from './import-dialog'

export { createArchersViewModel as createViewModel } from './archers.vm'

/** Whoever types on is not searched for yet. */
const PAUSE_MILLISECONDS = 180

/**
 * Yields false for a user who may not import, so no button is drawn. The toolbar and the empty
 * list both use it; since they share one `data-role`, a single listener serves both, and `look`
 * sets only the style.
 */
const importButton = ({ i18n: { t }, may }: ArchersViewModel, look = 'secondary') =>
  may(archerFileOperations.importArchersFile) &&
  html`<button class="mw-btn mw-btn--${look}" type="button" data-role="import">${icon(importIcon)}${t('archers.actions.importFile', 'Import file')}</button>`

const addButton = ({ i18n: { t }, may }: ArchersViewModel) =>
  may(archerOperations.createArcher) &&
  html`<button class="mw-btn mw-btn--secondary" type="button" data-role="add">${icon(plusIcon)}${t('archers.actions.addArcher', 'Add archer')}</button>`

export const render = (vm: ArchersViewModel): Html => {
  const { t } = vm.i18n
  return html`
    <div class="mw-page mw-page--full">
      ${pageHeader({
        title: t('archers.list.title', 'Archers'),
        lead: t('archers.list.subtitle', 'The licensed archers of the federation, from whom competitions take theirs.'),
      })}
      <div class="mw-toolbar">
        ${searchField(
          t('archers.labels.search', 'Search'),
          vm.state.filters.q,
          t('archers.placeholders.search', 'Search by licence, name or club'),
        )}
        <div class="mw-toolbar__end">${importButton(vm)}${addButton(vm)}</div>
      </div>
      <div data-role="failure" hidden></div>
      <section class="mw-card mw-card--flush mw-fill">
        <div data-role="archers" data-kept></div>
      </section>
    </div>`
}

/**
 * Compared with undefined because a failure is of unknown type and could itself be falsy.
 */
const failureNotice = ({ state: { failure }, i18n }: ArchersViewModel) =>
  failure !== undefined &&
  html`
    <div class="mw-alert mw-alert--danger" role="alert">
      <span>${failureText(failure, i18n)}</span>
      <button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-role="retry">${i18n.t('common.retry', 'Retry')}</button>
    </div>`

/** In place of the rows: nobody is found, or the base has to be filled first. */
function emptyNotice(vm: ArchersViewModel) {
  const { t } = vm.i18n
  // A search without a hit must not suggest that the base is empty, so it offers no import. The
  // view model trims the query, so one of blanks alone counts as no search.
  if (vm.state.filters.q) {
    return emptyState({
      icon: icon(searchIcon),
      title: t('archers.table.empty', 'No archer found for the current filter.'),
    })
  }
  return emptyState({
    icon: renderIcon('archers'),
    title: t('archers.empty.title', 'No archers yet'),
    text: t(
      'archers.empty.text',
      'Import the list that your federation gives to clubs. You will then find every archer by name or licence.',
    ),
    action: importButton(vm, 'primary'),
  })
}

export function bind(container: HTMLElement, vm: ArchersViewModel) {
  const { i18n, state, toastService, may } = vm
  const { t } = i18n
  // Both rights are asked once here, not for each row.
  const mayEdit = may(archerOperations.updateArcher)
  const mayDelete = may(archerOperations.deleteArcher)
  const tableState = createTableState()
  // A day that `dayOf` cannot make out appears as a dash.
  const day = (stored: string) => {
    const day = dayOf(stored)
    return day ? writeDay(day, i18n.getLocale()) : '—'
  }

  // The settings come from a function because the view model replaces `state.archers` at each
  // read; an array captured once would keep showing the old rows.
  const table = createTable(find(container, 'archers'), () => ({
    i18n,
    label: t('archers.list.title', 'Archers'),
    state: tableState,
    rows: state.archers,
    // The same two fields identify an archer when one is deleted. Code '12' in country 'FRA'
    // becomes 'FRA 12'.
    idOf: ({ iocCode, code }: ShownArcher) => `${iocCode} ${code}`,
    columns: [
      { id: 'name', label: t('archers.table.name', 'Name'), value: nameOf, width: 14 },
      { id: 'code', label: t('archers.table.code', 'Code'), value: ({ code }) => licenceOf(code), width: 7 },
      {
        id: 'club',
        label: t('archers.table.club', 'Club'),
        // `||` rather than `??`, since a missing name may be an empty string, which has to fall
        // through to the next choice.
        value: ({ clubShortName, clubName }) => clubShortName || clubName || '—',
        width: 14,
        grows: true,
      },
      {
        id: 'gender',
        label: t('archers.add.gender', 'Gender'),
        value: ({ gender }) => (gender === 'F' ? t('archers.gender.F', 'Woman') : t('archers.gender.M', 'Man')),
        width: 7,
        onPhone: 'hidden',
      },
      {
        id: 'birthDate',
        label: t('archers.table.birthDate', 'Birth date'),
        value: ({ birthDate }) => day(birthDate),
        width: 8,
        onPhone: 'hidden',
      },
      {
        id: 'status',
        label: t('archers.table.status', 'Status'),
        value: ({ status }) => status,
        numeric: true,
        width: 5,
        onPhone: 'hidden',
      },
    ],
    pages: { ...state.filters, total: state.total, show: (page) => follow(vm.setPage(page)) },
    open: mayEdit ? edit : undefined,
    rowActions:
      mayEdit || mayDelete
        ? (archer) => [
            {
              id: 'edit',
              label: t('common.edit', 'Edit'),
              icon: pencilIcon,
              hidden: !mayEdit,
              // The actions are offered as soon as the user holds one of the two rights, so
              // `hidden` has to take out the one that is not allowed.
              handler: () => edit(archer),
            },
            {
              id: 'delete',
              label: t('common.delete', 'Delete'),
              icon: binIcon,
              danger: true,
              hidden: !mayDelete,
              handler: () => remove(archer),
            },
          ]
        : undefined,
    empty: emptyNotice(vm),
  }))

  /** Shows what has been read; until then, the table says that it is being read. */
  async function follow(reading: Promise<unknown>) {
    const place = find(container, 'archers')
    place.ariaBusy = 'true'
    // The view model's reads put their failure into the state instead of rejecting, so the lines
    // below run after a failed read as well.
    await reading
    place.ariaBusy = 'false'
    const notice = find(container, 'failure')
    // Set after each read, so a successful one also takes away the notice of an earlier failure.
    notice.hidden = state.failure === undefined
    redraw(notice, html`${failureNotice(vm)}`)
    table.redraw()
  }

  async function edit(archer?: ShownArcher) {
    // The list is read again only if something was stored; otherwise the page stays as it is.
    if (await openArcher(vm, archer)) await follow(vm.list())
  }

  async function remove(archer: ShownArcher) {
    const isConfirmed = await openConfirmDialog({
      i18n,
      title: t('archers.confirm.deleteTitle', 'Delete archer'),
      message: t('archers.confirm.delete', { name: nameOf(archer) }, 'Delete {name}?'),
      confirmLabel: t('common.delete', 'Delete'),
      danger: true,
    })
    if (!isConfirmed) return
    // A deletion that is rejected does not get as far as the toast. The view model itself picks
    // the page to show next.
    await follow(vm.deleteArcher(archer))
    toastService.success(t('archers.feedback.deleteSuccess', 'Archer deleted successfully.'))
  }

  // Goes back to page 1, as the page shown before may not exist in the new list. The dialog calls
  // this even if it was closed while the import went on.
  const importList = () => openImport(vm, () => follow(vm.setPage(1)))

  let pause: ReturnType<typeof setTimeout> | undefined
  on(container, 'input', '[data-role=search]', ({ value }) => {
    // Each key press cancels the search still waiting. Typing 'mar' with less than 180 ms between
    // the keys asks once, for 'mar'.
    clearTimeout(pause)
    pause = setTimeout(() => follow(vm.setSearch(value)), PAUSE_MILLISECONDS)
  })
  on(container, 'click', '[data-role=retry]', () => follow(vm.list()))
  // Called without an argument on purpose: the listener receives the clicked element, which `edit`
  // would take for an archer.
  on(container, 'click', '[data-role=add]', () => edit())
  on(container, 'click', '[data-role=import]', importList)

  // An import asked for on arrival opens at once. The right is checked here too, because this way
  // does not pass through the button that is left out without it.
  if (takeAction() === 'import' && may(archerFileOperations.importArchersFile)) importList()
}

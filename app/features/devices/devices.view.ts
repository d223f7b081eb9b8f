/*
 * Draws the devices screen, as a field of target cards or as a table, and connects it to its view
 * model. render builds the page once; bind then attaches the listeners and redraws only the
 * content part when the view model reports a change. Markup and listeners meet in data attributes:
 * a device, slot, view or role written by a render function is read back in bind, so both sides
 * must change together. Filters and view mode live in vm.kept, while dialogs and panels are opened
 * by functions that receive the view model.
 */
import printIcon from 'lucide-static/icons/printer.svg?raw'
import { emptyState } from '../../core/ui/empty-state'
import { renderIcon } from '../../core/ui/icons/icons'
import './devices.css'
import { deviceOperations } from '../../core/engine/devices/devices.operations'
import { failureText } from '../../core/i18n/failures'
import { createFeatureActionsMenu } from '../../core/ui/actions-menu/actions-menu'
import { competitionPage } from '../../core/ui/competition-page'
import { copyText } from '../../core/ui/copy-text'
import { find, on, redraw } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { searchField } from '../../core/ui/search-field'
import { openDevice, openEmptyTarget } from './device-drawer'
import { deviceName, devicePlace, STATUSES, type TargetCard, type WatchedDevice } from './device-states'
import {
  batteryText,
  progressText,
  sessionText,
  statusPill,
  statusText,
  timeText,
  toneOf,
  troublesOf,
  warningText,
} from './device-texts'
import type { DevicesViewModel } from './devices.vm'
import { openGroups } from './groups-panel'
import { openImport } from './import-panel'
import { openLocks } from './locks-panel'
import { openProvisioning } from './provisioning-panel'

export { createDevicesViewModel as createViewModel } from './devices.vm'

/**
 * In percent and inclusive: a level of 15 is marked as low, 16 is not.
 */
const LOW_BATTERY = 15

function renderBattery(device: WatchedDevice) {
  const text = batteryText(device)
  // The battery is surely there at this point, since batteryText gives a text only for a device
  // that has one. Without it the empty value is passed on, and the table puts a dash in its place.
  return text && html`<span class="mw-num ${device.battery!.level <= LOW_BATTERY && 'devices-low'}">${text}</span>`
}

/**
 * Serves both the cards and the devices that are not on a target. The title falls back from the
 * archers to the place and then to a fixed text, and the note joins the club with the troubles,
 * leaving out whatever is empty.
 */
const renderDevice = (device: WatchedDevice, { i18n }: DevicesViewModel) => html`
  <button class="mw-list__item devices-row" type="button" data-device="${device.id}">
    <span class="devices-dot is-${toneOf(device)}"></span>
    <span class="mw-list__text">
      <span class="mw-list__title">${deviceName(device) || i18n.t('devices.table.unknownArcher', 'No archer linked')}</span>
      <span class="mw-list__note">${[device.clubName, ...troublesOf(device, i18n)].filter(Boolean).join(' · ')}</span>
    </span>
    ${renderBattery(device)}
    <span class="mw-key">${device.deviceCode ?? '?'}</span>
  </button>`

/**
 * A card shows its devices or, where there are none, buttons to assign one. Those appear only for
 * users who may assign: one for each archer of the roster, or a single general one if the target
 * has no archers.
 */
function renderCard(card: TargetCard, vm: DevicesViewModel): Html {
  const { t } = vm.i18n
  const { session, target, archers, devices, hasAlert, progressPercent } = card
  const label = t('devices.grid.targetLabel', { target }, 'Target {target}')
  // The slot is written as "session:target", so "1:2" for target 2 in session 1, and bind splits
  // it at the colon.
  const slot = (name?: string | null) => html`
    <button class="mw-list__item devices-slot" type="button" data-slot="${session}:${target}">+ ${
      name
        ? t('devices.grid.assignFor', { name }, 'Assign a device for {name}')
        : t('devices.grid.assignGeneric', 'Assign a device')
    }</button>`
  const isMay = vm.may(deviceOperations.assign)
  const { sessions } = vm.state.monitor
  // With all sessions in sight, a target stands there once for each.
  const known = !vm.kept.filters.session && sessions.length > 1 && sessions.find((known) => known.session === session)
  // targetCards makes one card for each pair of session and target, so the key is unique even with
  // all sessions in sight.
  return html`
    <section class="mw-card mw-card--flush devices-card ${!devices.length && 'is-empty'} ${hasAlert && 'is-alert'}" data-key="${session}-${target}">
      <header class="mw-card__header">
        <h2 class="mw-card__title">${label}</h2>
        ${known && html`<span class="mw-muted">${sessionText(known, vm.i18n)}</span>`}
        ${hasAlert && html`<span class="mw-pill mw-pill--warning">${t('devices.grid.needsAttention', 'Needs attention')}</span>`}
      </header>
      <div class="mw-list">
        ${devices.map((device) => renderDevice(device, vm))}
        ${!devices.length && isMay && (archers.length ? html`${archers.map(({ listedName }) => slot(listedName))}` : slot())}
      </div>
      ${progressPercent !== null && html`<progress class="mw-progress" max="100" value="${progressPercent}" aria-label="${label}: ${progressPercent} %"></progress>`}
    </section>`
}

function renderList(devices: readonly WatchedDevice[], vm: DevicesViewModel): Html {
  const { i18n } = vm
  const { t } = i18n
  // The order must match the cells below, which take their data-label from this list by index.
  // Index 0 has no such use, because the place is the header of its row.
  const heads = [
    t('devices.table.target', 'Target'),
    t('devices.table.archer', 'Archer / team'),
    t('devices.table.status', 'Status'),
    t('devices.table.device', 'Device'),
    t('devices.table.group', 'Group'),
    t('devices.table.battery', 'Battery'),
    t('devices.table.progress', 'Progress'),
    t('devices.table.lastActivity', 'Last activity'),
    t('devices.table.warnings', 'Warnings'),
  ]
  // A table row is no button, so tabindex makes it reachable by keyboard and bind listens for
  // Enter on it.
  return html`
    <div class="mw-card mw-card--flush">
      <table class="mw-table devices-list">
        <thead><tr>${heads.map((head) => html`<th scope="col">${head}</th>`)}</tr></thead>
        <tbody>
          ${devices.map(
            (device) => html`
              <tr data-key="${device.id}" data-device="${device.id}" tabindex="0">
                <th scope="row">${devicePlace(device) ?? t('devices.table.unknownTarget', 'Unassigned')}</th>
                <td data-label="${heads[1]}">${device.listedNames.join(', ') || '—'}</td>
                <td data-label="${heads[2]}">${statusPill(device, i18n)}</td>
                <td data-label="${heads[3]}">${device.deviceCode ?? '—'}${device.personal && html` <span class="mw-muted">${t('devices.table.personal', 'Personal (BYOD)')}</span>`}</td>
                <td data-label="${heads[4]}">${device.group ?? '—'}</td>
                <td data-label="${heads[5]}">${renderBattery(device) || '—'}</td>
                <td data-label="${heads[6]}">${progressText(device, i18n)}</td>
                <td data-label="${heads[7]}">${timeText(device.lastActivityAt, i18n)}</td>
                <td data-label="${heads[8]}">${device.warnings.map((warning) => warningText(warning, i18n)).join(', ') || '—'}</td>
              </tr>`,
          )}
        </tbody>
      </table>
    </div>`
}

const renderEmpty = (title: string, text: string, action?: Html) =>
  emptyState({ icon: renderIcon('devices'), title, text, action })

function renderDevices(vm: DevicesViewModel): Html {
  const { t } = vm.i18n
  const { meta } = vm.state.monitor
  // Worked out afresh for this drawing, so statuses reflect the present moment even if the monitor
  // data has not changed.
  const { devices, listed, cards, unplaced } = vm.shown()
  // Must come first: without the device tables there are no devices either, and the user would be
  // told that none are linked.
  if (!meta.supported) {
    return renderEmpty(
      t('devices.empty.unsupportedTitle', 'ISK data unavailable'),
      t('devices.empty.unsupportedBody', 'The current data source does not expose the ISK device tables.'),
    )
  }
  const { view, filters } = vm.kept
  // The field shows its targets, to which the first devices are assigned.
  if (!devices.length && (view === 'list' || !cards.length)) {
    // panelsOf leaves out what the user may not open, so without that right the message has no
    // button. The role on the button is what the listener in bind looks for.
    const way = panelsOf(vm).find(({ id }) => id === 'provisioning')
    return renderEmpty(
      t('devices.empty.noDevicesTitle', 'No devices found'),
      t('devices.empty.noDevicesBody', 'No Ianseo Scorekeeper NG or ISK devices are linked to this tournament yet.'),
      way && html`<button class="mw-btn mw-btn--primary" type="button" data-role="${way.id}">${way.label}</button>`,
    )
  }
  // If the filters leave no row, control falls through to the message at the end, as it does for a
  // field without cards.
  if (view === 'list') {
    if (listed.length) return renderList(listed, vm)
  } else if (cards.length || (unplaced.length && !filters.session && !filters.search)) {
    // The devices without a target are not filtered. They can fill the field on their own only
    // while neither session nor search is set; otherwise a search without a hit would still show
    // them instead of the message.
    return html`
      <div class="mw-grid devices-grid">${cards.map((card) => renderCard(card, vm))}</div>
      ${
        unplaced.length > 0 &&
        html`
          <section class="mw-card mw-card--flush">
            <header class="mw-card__header"><h2 class="mw-card__title">${t('devices.grid.unassignedTitle', 'Devices not on a target')}</h2></header>
            <div class="mw-list">${unplaced.map((device) => renderDevice(device, vm))}</div>
          </section>`
      }`
  }
  return renderEmpty(
    t('devices.empty.noFilteredTitle', 'No device matches the filters'),
    t('devices.empty.noFilteredBody', 'Adjust the filters or reset them to return to the full monitor.'),
  )
}

/**
 * The figures are counted over all devices and do not follow the filters, so they stay the same
 * while somebody searches.
 */
function renderControls(vm: DevicesViewModel): Html {
  const { i18n, kept, state } = vm
  const { t } = i18n
  const { filters, view } = kept
  const { devices, session } = vm.shown()
  const count = (isCounted: (device: WatchedDevice) => boolean) => devices.filter(isCounted).length
  // The figures overlap and need not add up to the total: a stale device with a warning counts
  // under both, and one with status warning is neither active nor silent.
  const figures = [
    [devices.length, t('devices.cards.seen', 'devices')],
    [count(({ status }) => status === 'active'), t('devices.cards.activeNow', 'Active now')],
    [
      count(({ status }) => status === 'stale' || status === 'inactive'),
      t('devices.cards.inactiveStale', 'Stale / inactive'),
    ],
    [count(({ warnings }) => warnings.length > 0), t('devices.cards.warnings', 'Warnings')],
  ]
  // The id is written to data-view, from which bind passes it to vm.showAs.
  const viewButton = (id: 'grid' | 'list', label: string) =>
    html`<button class="mw-chip" type="button" data-view="${id}" aria-pressed="${String(view === id)}">${label}</button>`
  // The status and warning filters are offered in the list only, since the cards take no account
  // of them. Their values are kept when the user changes to the field and apply again on return.
  return html`
    <div class="mw-toolbar">
      ${searchField(t('devices.filters.targetSearch', 'Target search'), filters.search, t('devices.filters.targetSearchPlaceholder', 'Target, device, archer, or club'))}
      <select class="mw-input devices-filter" name="session" aria-label="${t('devices.filters.session', 'Session')}">
        <option value="0">${t('devices.filters.allSessions', 'All sessions')}</option>
        ${state.monitor.sessions.map(({ session, name }) => html`<option value="${session}" ${session === filters.session && html`selected`}>${sessionText({ session, name }, vm.i18n)}</option>`)}
      </select>
      ${
        view === 'list' &&
        html`
          <select class="mw-input devices-filter" name="status" aria-label="${t('devices.filters.status', 'Status')}">
            <option value="">${t('devices.filters.allStatuses', 'All statuses')}</option>
            ${STATUSES.map((status) => html`<option value="${status}" ${status === filters.status && html`selected`}>${statusText(status, i18n)}</option>`)}
          </select>
          <button class="mw-chip" type="button" data-role="warnings" aria-pressed="${String(filters.warningsOnly)}">${t('devices.filters.warningsOnly', 'Warnings only')}</button>`
      }
      <div class="mw-toolbar__end" role="group" aria-label="${t('devices.view.ariaLabel', 'View mode')}">
        ${viewButton('grid', t('devices.view.grid', 'Field'))}${viewButton('list', t('devices.view.list', 'List'))}
      </div>
    </div>
    <p class="msc-stats devices-figures">
      ${figures.map(([figure, label]) => html`<span><strong>${figure}</strong> ${label}</span>`)}
      ${session && html`<span>${t('devices.cards.currentSession', 'Current session')}: <strong>${session.session}</strong></span>`}
    </p>`
}

function renderWaiting({ i18n: { t }, state: { waiting } }: DevicesViewModel) {
  const { pendingRows } = waiting
  // Gives false when no row is pending, so the notice takes no space.
  return (
    pendingRows > 0 &&
    html`
      <div class="mw-alert mw-alert--info">
        <span>${t('devices.import.waiting', { n: pendingRows }, 'Ends that wait to be imported: {n}')}</span>
        <button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-role="import">${t('devices.actions.openImport', 'Import & ranking…')}</button>
      </div>`
  )
}

/**
 * Used for the first drawing in render and for each redraw in bind, so both give the same markup.
 */
const renderContent = (vm: DevicesViewModel) => html`${renderWaiting(vm)}${renderControls(vm)}${renderDevices(vm)}`

/** What the user may open: by buttons in the header, and on a phone from the menu. */
const panelsOf = ({ i18n: { t }, may }: DevicesViewModel) =>
  [
    {
      id: 'provisioning',
      label: t('devices.actions.openProvisioning', 'Provisioning…'),
      open: openProvisioning,
      isOffered: may(deviceOperations.saveProvisioning),
    },
    {
      id: 'groups',
      label: t('devices.actions.openGroups', 'Groups & sequences…'),
      open: openGroups,
      isOffered: may(deviceOperations.setGroupSequence),
    },
    {
      id: 'locks',
      label: t('devices.actions.openLocks', 'Session locks…'),
      open: openLocks,
      isOffered: may(deviceOperations.toggleLock),
    },
    {
      id: 'import',
      label: t('devices.actions.openImport', 'Import & ranking…'),
      open: openImport,
      isOffered: may(deviceOperations.importNow),
    },
  ].filter(({ isOffered }) => isOffered)

/**
 * A live query: its matches value follows the window, so it has to be read when needed and not
 * stored.
 */
const phone = matchMedia('(width <= 640px)')

/**
 * The header actions stand outside the content element, so a redraw leaves them as they were drawn
 * first.
 */
export function render(vm: DevicesViewModel): Html {
  const { t } = vm.i18n
  return competitionPage(
    vm,
    {
      title: t('devices.title', 'Scoring devices'),
      lead: t(
        'devices.table.lead',
        'A compact view of target activity, scoring progress, and synchronization warnings.',
      ),
      actions: html`${panelsOf(vm).map(({ id, label }) => html`<button class="mw-btn mw-btn--secondary" type="button" data-role="${id}">${label}</button>`)}`,
      look: 'mw-page--wide devices',
    },
    html`<div class="mw-stack" data-role="content">${renderContent(vm)}</div>`,
  )
}

/**
 * Expects the markup of render in the container, as the content element is looked up right away.
 * Listeners are attached once, to elements that outlast a redraw, and selectors pick out the rows
 * and buttons inside.
 */
export function bind(container: HTMLElement, vm: DevicesViewModel) {
  const { i18n, toastService } = vm
  const { t } = i18n
  const content = find(container, 'content')

  on(content, 'input', '[data-role=search]', ({ value }) => vm.filter({ search: value }))
  // The value of a select is a string, while the filters compare session numbers strictly, so "2"
  // would match nothing. The choice of all sessions arrives as 0, which switches the filter off.
  on(content, 'change', '[name=session]', ({ value }) => vm.filter({ session: Number(value) }))
  // The cast leaves out the empty value of the choice for all statuses, which the filter takes as
  // not set.
  on(content, 'change', '[name=status]', ({ value }) => vm.filter({ status: value as (typeof STATUSES)[number] }))
  on(content, 'click', '[data-role=warnings]', () => vm.filter({ warningsOnly: !vm.kept.filters.warningsOnly }))
  on(content, 'click', '[data-view]', ({ dataset }) => vm.showAs(dataset.view as 'grid' | 'list'))
  // Catches the buttons on the cards as well as the table rows, since both carry the device id.
  on(content, 'click', '[data-device]', ({ dataset }) => openDevice(vm, dataset.device!))
  // Limited to rows: a button already turns Enter into a click, and would otherwise open its
  // device twice.
  on(content, 'keydown', 'tr[data-device]', ({ dataset }, { key }) => {
    if (key === 'Enter') openDevice(vm, dataset.device!)
  })
  on(content, 'click', '[data-slot]', ({ dataset }) => {
    // Turns "1:2" back into the numbers 1 and 2.
    const [session, target] = dataset.slot!.split(':').map(Number)
    openEmptyTarget(vm, session!, target!)
  })
  // Attached to the container, because the header buttons lie outside the content. Buttons with
  // the same role inside it, such as the one in the empty state, are reached as well. Only panels
  // the user may open get a listener.
  for (const { id, open } of panelsOf(vm)) on(container, 'click', `[data-role=${id}]`, () => open(vm))

  // Replaces the content alone, so the listeners on the content element itself stay in place.
  vm.onChange(container, () => redraw(content, renderContent(vm)))
  vm.follow(container)

  createFeatureActionsMenu({
    i18n,
    // Being a function, it reads the window width and the rights when it is called. On a wide
    // screen the panels are hidden here, as the header has their buttons.
    getItems: () => [
      ...panelsOf(vm).map(({ id, label, open }) => ({ id, label, hidden: !phone.matches, handler: () => open(vm) })),
      {
        id: 'print-codes',
        label: t('devices.actions.printCodes', 'Print the codes of the targets'),
        icon: printIcon,
        hidden: !vm.codesAddress,
        // The address is there whenever this item can be chosen, since the item is hidden without
        // one.
        handler() {
          location.hash = vm.codesAddress!
        },
      },
      {
        id: 'copy-diagnostics',
        label: t('devices.actions.copyDiagnostics', 'Copy diagnostic report'),
        // The report is put together at the click, so its time and warnings are current. A failure
        // in building or copying it is shown as a message.
        async handler() {
          try {
            await copyText(vm.report())
            toastService.success(t('devices.feedback.diagnosticsCopied', 'Diagnostic report copied.'))
          } catch (error) {
            toastService.error(failureText(error, i18n))
          }
        },
      },
      {
        id: 'reset-filters',
        label: t('devices.actions.resetFilters', 'Reset filters'),
        handler: vm.resetFilters,
      },
    ],
  })
}

/*
 * Draws the dashboard and wires its controls to the view model. `render` turns the current state
 * into markup, either an invitation or the selected competition beside the others. `bind` attaches
 * the handlers, which change the state through the view model and then call `draw` to show the
 * result. Clicks and input are matched by data attributes that the other renderers put into their
 * markup. Dialogs for backups, import and deletion are loaded when they are first wanted.
 */
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import './dashboard.css'
import copyIcon from 'lucide-static/icons/archive.svg?raw'
import binIcon from 'lucide-static/icons/trash-2.svg?raw'
import { backupOperations } from '../../core/backup/backup.operations'
import { sendPageEvent } from '../../core/page-events'
import { createFeatureActionsMenu } from '../../core/ui/actions-menu/actions-menu'
import { find, on, redraw } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { keepCurrent } from '../../core/ui/keep-current'
import type { DashboardViewModel } from './dashboard.vm'
import { exportItem } from './files'
import { renderInvitation } from './invitation'
import { renderOthers } from './others'
import { renderSelected } from './selected'

export { createDashboardViewModel as createViewModel } from './dashboard.vm'

export function render(vm: DashboardViewModel): Html {
  const { tournaments, selected } = vm.state
  if (!selected) {
    return html`<div class="mw-page dashboard">${renderInvitation(vm)}${tournaments.length > 0 && renderOthers(vm)}</div>`
  }
  const { head, next } = renderSelected(vm, selected)
  return html`
    <div class="mw-page dashboard">
      ${head}
      <div class="dashboard-columns">${next}${renderOthers(vm)}</div>
    </div>`
}

export function bind(container: HTMLElement, vm: DashboardViewModel) {
  // The view model changes this one object in place, so `state` keeps showing current values after
  // every update.
  const { i18n, state, toastService } = vm
  const { t } = i18n

  async function showBackups() {
    const { openBackups } = await i18n.withTexts(import('../../core/ui/backups/backups.view'))
    openBackups(vm.backups())
  }

  const menu = createFeatureActionsMenu({
    i18n,
    label: t('dashboard.actions.more', 'Tournament actions'),
    // A function rather than a list, so that labels aside, `hidden` is worked out from the
    // selection at the time of the call.
    getItems: () => [
      exportItem(vm),
      {
        id: 'backups',
        icon: copyIcon,
        label: t('dashboard.actions.backups', 'Backups'),
        hidden: !vm.may(backupOperations.create, state.selected?.tournament),
        handler: showBackups,
      },
      {
        id: 'delete-current-tournament',
        icon: binIcon,
        label: t('dashboard.actions.delete', 'Delete tournament'),
        danger: true,
        hidden: !state.selected || !vm.may(tournamentOperations.deleteTournament, state.selected.tournament),
        handler: deleteSelected,
      },
    ],
  })

  function draw() {
    redraw(container, render(vm))
    menu.render()
  }

  // Nobody misses them where they cannot be had.
  vm.loadLogos().then(draw, () => {})

  keepCurrent(container, {
    saveService: vm.saveService,
    read: vm.listTournaments,
    async show(tournaments) {
      // Redraws only if something differs, which spares the user a needless redraw while reading
      // or typing.
      if (await vm.updateList(tournaments)) draw()
    },
  })

  async function deleteSelected() {
    // The menu hides this action while nothing is selected. The selection is held here, so the
    // competition that was asked about is the one deleted, even if `state.selected` changes while
    // the dialog is open.
    const selected = state.selected!
    const { confirmDeletion } = await i18n.withTexts(import('./deletion'))
    if (!(await confirmDeletion(vm, selected))) return
    await vm.deleteTournament(selected.tournament)
    draw()
    find(container, 'title').focus()
    toastService.success(t('dashboard.feedback.delete_done', 'Tournament deleted.'))
  }

  on(container, 'click', '[data-role=import]', async () => {
    const dialog = import('../../core/ui/tournament-import/import-dialog')
    const { openTournamentImport } = await i18n.withTexts(dialog)
    // Replaces `open` for the dialog: an imported competition is announced as a page event instead
    // of being opened from here.
    openTournamentImport({ ...vm, open: () => sendPageEvent('marwen:tournament-changed') })
  })

  on(container, 'click', '[data-role=backups]', showBackups)

  on(container, 'input', '[data-role=search]', ({ value }) => {
    // The text lives in the state because the field is drawn anew with the list on each input.
    state.query = value
    draw()
  })

  on<HTMLElement>(container, 'click', '[data-tournament]', async (row) => {
    row.ariaBusy = 'true'
    try {
      await vm.selectTournament(Number(row.dataset.tournament))
    } finally {
      // Runs after a failure too, so the row does not stay busy; the error still passes on, and
      // the focus below is then not moved.
      draw()
    }
    find(container, 'title').focus()
  })
}

/*
 * Offers the import and the export of competitions as files. The import button only marks itself
 * with a data role, and the view opens the dialog; the export runs from here, guarded by a lock
 * for each competition that all calls share.
 */
import exportIcon from 'lucide-static/icons/file-down.svg?raw'
import importIcon from 'lucide-static/icons/import.svg?raw'
import { tournamentFileOperations } from '../../core/engine/tournament-files/tournament-files.operations'
import type { ActionEntry } from '../../core/ui/actions-menu/action-items'
import { html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { saveFile } from '../../core/ui/save-file'
import type { DashboardViewModel } from './dashboard.vm'

const { importIanseoTournament, exportIanseoTournament } = tournamentFileOperations

/**
 * Gives false instead of a button when the user may not import.
 */
export const importButton = ({ i18n, may }: DashboardViewModel) =>
  may(importIanseoTournament) &&
  html`
    <button class="mw-btn mw-btn--secondary" type="button" data-role="import">${icon(importIcon)}${i18n.t('dashboard.actions.import', 'Import')}</button>`

/** Impatient people press twice. */
const EXPORT_LOCK_MIN_MS = 1000
/**
 * Kept outside the view model, so the lock holds even if the screen is opened anew during an
 * export.
 */
const exporting = new Set<number>()

async function exportSelected({ state, i18n, toastService, tournamentService }: DashboardViewModel) {
  const { ToId } = state.selected!.tournament
  if (exporting.has(ToId)) return
  exporting.add(ToId)
  // The clock starts before the export. One that takes 300 ms stays locked until 1000 ms, one that
  // takes 4 s is unlocked as soon as it ends.
  const soonest = new Promise((free) => setTimeout(free, EXPORT_LOCK_MIN_MS))
  // Speaks up only if the export takes longer than the lock's minimum.
  const notice = setTimeout(
    () => toastService.info(i18n.t('dashboard.feedback.export_running', 'The tournament file is being written.')),
    EXPORT_LOCK_MIN_MS,
  )
  try {
    saveFile(
      await tournamentService.exportIanseoTournament(ToId),
      i18n.t('dashboard.feedback.export_started', 'Export started.'),
    )
  } finally {
    // Also reached when the export fails, so a failure neither leaves the notice pending nor the
    // competition locked.
    clearTimeout(notice)
    soonest.then(() => exporting.delete(ToId))
  }
}

/** Saves the selected competition as a file, which Ianseo and this system read. */
export const exportItem = (vm: DashboardViewModel): ActionEntry => ({
  id: 'export-current-tournament',
  icon: exportIcon,
  label: vm.i18n.t('dashboard.actions.export', 'Export tournament'),
  hidden: !vm.state.selected || !vm.may(exportIanseoTournament, vm.state.selected.tournament),
  // The selection is read when the item is used, not when it is built.
  handler: () => exportSelected(vm),
})

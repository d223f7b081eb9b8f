/*
 * Builds the question that is asked before the selected competition is deleted, and resolves with
 * the answer of the dialog. The wording follows from two facts: whether the competition came from
 * the Marwen web, and whether a copy is made beforehand. Both paths share one `question`, in which
 * the user must type the competition's code.
 */
import { NO_LINK } from '../../core/engine/publication/live-link'
import { publicationOperations } from '../../core/engine/publication/publication.operations'
import { liveServiceOf } from '../../core/services/live.service'
import { confirmLeaving } from '../../core/ui/leave-live-page'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import type { DashboardViewModel, SelectedTournament } from './dashboard.vm'
import { formatTournamentTitle } from './tournament-texts'

/** Asks before a competition is lost, and names what stays of it elsewhere. */
export async function confirmDeletion(vm: DashboardViewModel, { tournament, preparation }: SelectedTournament) {
  const { i18n, toastService } = vm
  const { t } = i18n
  const { ToId, ToCode } = tournament
  const name = formatTournamentTitle(tournament)
  const waiting = await vm.countWaiting(ToId)
  const question = {
    i18n,
    title: t('dashboard.actions.delete', 'Delete tournament'),
    confirmLabel: t('common.delete', 'Delete'),
    danger: true,
    requireText: ToCode,
  }
  // Undefined means that it did not come from the web, while 0 means that it did and that nothing
  // waits. A plain truth test would confuse the two.
  if (waiting !== undefined) {
    const kept = t(
      'dashboard.confirmDeleteCopy',
      { name },
      'Remove {name} from this computer? The Marwen web keeps the competition.',
    )
    const lost = t(
      'dashboard.confirmDeleteWaiting',
      { count: waiting },
      'But {count} change(s) are not there yet, and will be lost.',
    )
    // With 3 changes waiting, both sentences appear; with 0, only the one saying that the web
    // keeps it.
    return openConfirmDialog({ ...question, message: waiting ? `${kept} ${lost}` : kept })
  }
  const liveService = liveServiceOf(vm)
  // Without the right to read the link, the service is not asked and the competition counts as
  // having none.
  const link = vm.may(publicationOperations.readOnline, tournament) ? await liveService.read(ToId) : NO_LINK
  // The number of archers comes from the bundle, so this path needs a selection whose preparation
  // has been read.
  const lost = { name, archers: preparation!.bundle.entries.length }
  return confirmLeaving(
    { tournamentId: ToId, code: ToCode.trim(), link, liveService, toastService },
    {
      ...question,
      message: (await vm.keepsCopy())
        ? t(
            'dashboard.confirmDeleteKept',
            lost,
            'Delete {name} with its {archers} {archers|archer|archers}, their scores and all else that belongs to it? A copy made just before stays among the backups.',
          )
        : t(
            'dashboard.confirmDeleteTournament',
            lost,
            'Delete {name}? Its {archers} {archers|archer|archers}, their scores and all else that belongs to it are lost for good.',
          ),
    },
  )
}

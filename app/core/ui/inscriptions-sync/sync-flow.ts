import type { OnlineOutcome } from '../../engine/registrations/online-registrations'
import { failureText } from '../../i18n/failures'
import type { Translator } from '../../i18n/i18n'
import type { InscriptionsParticipantsSyncService } from '../../services/inscriptions-participants-sync.service'
import type { ToastService } from '../toast/toast.service'
import { openInscriptionsSyncConflictsModal, openLeftOut } from './dialogs'

interface Telling {
  i18n: Translator
  toastService: ToastService
  /** What a run that nobody started has told already: it says and asks nothing twice. */
  told?: Set<string>
}

/** Whether something is still to be told; from then on it is not. */
function isNews(text: string, told?: Set<string>) {
  if (told?.has(text)) return false
  told?.add(text)
  return true
}

/** Tells how many archers came in, and offers to show who did not. */
export function tellSyncOutcome({ created, updated, leftOut, unplaced }: OnlineOutcome, telling: Telling) {
  const { i18n, toastService, told } = telling
  const { t } = i18n
  const count = created + updated
  if (count) toastService.success(t('inscriptionsSync.status.done', { count }, '{count} participant(s) synced.'))

  const refusals = [...leftOut, ...unplaced]
  const news = refusals.filter(({ licenseNumber, name, reason }) => isNews(`${licenseNumber} ${name} ${reason}`, told))
  if (news.length) {
    toastService.warning({
      message: t(
        'inscriptionsSync.leftOut.message',
        { count: refusals.length },
        'Online registrations that need a look: {count}',
      ),
      action: { label: t('inscriptionsSync.leftOut.show', 'Show'), run: () => openLeftOut(refusals, i18n) },
    })
  } else if (!count && !told) {
    toastService.info(t('inscriptionsSync.status.nothingToImport', 'No new or updated participant to import.'))
  }
}

/**
 * Brings the accepted online registrations into a competition, once the organiser has decided about those that were
 * changed here or there. Answers whether anything was written.
 */
export async function runInscriptionsParticipantsSync({
  syncService,
  tournamentId,
  ...telling
}: Telling & { syncService: InscriptionsParticipantsSyncService; tournamentId: number }): Promise<boolean> {
  const { i18n, toastService, told } = telling
  try {
    const { accepted, outcome } = await syncService.preview(tournamentId)
    const conflicts = outcome.conflicts.filter(({ id }) => isNews(id, told))
    const decision = conflicts.length ? await openInscriptionsSyncConflictsModal({ conflicts, i18n }) : 'skip'
    if (!decision) return false
    const agreed = decision === 'apply' ? conflicts.map(({ id }) => id) : []
    const isWritten = agreed.length + outcome.created + outcome.updated > 0
    tellSyncOutcome(isWritten ? await syncService.commit(tournamentId, accepted, agreed) : outcome, telling)
    return isWritten
  } catch (error) {
    const message = failureText(error, i18n)
    if (isNews(message, told)) {
      toastService.error({ title: i18n.t('inscriptionsSync.status.failed', 'Online registrations'), message })
    }
    return false
  }
}

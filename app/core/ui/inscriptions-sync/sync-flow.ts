/*
 * Runs the sync of online registrations: a preview, a question about conflicts, a commit if there
 * is something to write, and then a message about the outcome. Automatic runs repeat, so what was
 * said is remembered in a set that all runs of the page share, and `isNews` decides from it
 * whether to speak again. A run that somebody asked for speaks regardless, but fills the same set.
 * Failures and refusals end in messages and the answer false instead of an exception.
 */
import type { OnlineOutcome } from '../../engine/registrations/online-registrations'
import { codedError, isCoded } from '../../errors'
import { failureText } from '../../i18n/failures'
import type { I18n } from '../../i18n/i18n'
import { recordOf } from '../../records'
import type { InscriptionsParticipantsSyncService } from '../../services/inscriptions-participants-sync.service'
import { askTakenBack } from '../scores/taken-back'
import type { ToastService } from '../toast/toast.service'
import { openInscriptionsSyncConflictsModal, openLeftOut } from './dialogs'

/**
 * Travels through all steps of a run, since each of them may have to ask `isNews` before it
 * speaks.
 */
interface Telling {
  i18n: I18n
  toastService: ToastService
  tournamentId: number
  /** Nobody has asked for this run: it says and asks nothing twice. */
  isAutomatic?: boolean
}

/** What the page has told so far, with the competition that it is about. */
const told = new Set<string>()

/** Whether something is still to be told. */
function isNews(text: string, { tournamentId, isAutomatic }: Telling) {
  // The competition's number comes first, so the same archer and reason are told again in another
  // competition.
  const key = `${tournamentId} ${text}`
  const isNew = !told.has(key)
  // Remembered also when the run was asked for, so a later automatic run keeps quiet about what
  // the organiser has just seen.
  told.add(key)
  return isNew || !isAutomatic
}

/** Tells how many archers came in, and offers to show who did not. */
export function tellSyncOutcome({ created, updated, leftOut, unplaced, doubtful }: OnlineOutcome, telling: Telling) {
  const { i18n, toastService, isAutomatic } = telling
  const { t } = i18n
  const count = created + updated
  if (count) toastService.success(t('inscriptionsSync.status.done', { count }, '{count} participant(s) synced.'))

  const refusals = [...leftOut, ...unplaced, ...doubtful]
  // `filter` visits every refusal and so remembers them all; stopping at the first new one would
  // leave the others to raise the same message in later runs.
  const news = refusals.filter(({ licenseNumber, name, reason }) =>
    isNews(`${licenseNumber} ${name} ${reason}`, telling),
  )
  if (news.length) {
    // A single new refusal is enough for the message, but count and list cover all of them: with 3
    // known and 1 new it says 4.
    toastService.warning({
      message: t(
        'inscriptionsSync.leftOut.message',
        { count: refusals.length },
        'Online registrations that need a look: {count}',
      ),
      action: { label: t('inscriptionsSync.leftOut.show', 'Show'), run: () => openLeftOut(refusals, i18n) },
      isOfCompetition: true,
    })
  } else if (!count && !isAutomatic) {
    // Without new archers, an automatic run says nothing at all.
    toastService.info(t('inscriptionsSync.status.nothingToImport', 'No new or updated participant to import.'))
  }
}

/**
 * Brings the accepted online registrations into a competition, once the organiser has decided about those that were
 * changed here or there. Answers whether anything was written.
 */
export async function runInscriptionsParticipantsSync({
  syncService,
  ...telling
}: Telling & { syncService: InscriptionsParticipantsSyncService }): Promise<boolean> {
  const { i18n, toastService, tournamentId } = telling
  try {
    const { accepted, outcome } = await syncService.preview(tournamentId)
    // In an automatic run, conflicts shown before drop out here. They are then not among the
    // agreed ones, and if none is left the run goes on as 'skip' without a dialog.
    const conflicts = outcome.conflicts.filter(({ id }) => isNews(id, telling))
    const decision = conflicts.length ? await openInscriptionsSyncConflictsModal({ conflicts, i18n }) : 'skip'
    if (!decision) return false
    const agreed = decision === 'apply' ? conflicts.map(({ id }) => id) : []
    // The preview's counts do not include agreed conflicts, so these are added: 2 agreed and
    // nothing created or updated still calls for a commit, while three zeros leave the service
    // untouched.
    const isWritten = agreed.length + outcome.created + outcome.updated > 0
    async function commit(takenBack: string[]) {
      try {
        return await syncService.commit(tournamentId, accepted, { agreed, takenBack })
      } catch (error) {
        // The order matters: `isNews` also remembers, so it may look only at this one error. The
        // key holds both the brackets and the accepted entries, and a change in either lets the
        // question come up again.
        const isAsked =
          isCoded(error, 'BRACKETS_TAKEN_BACK') && !isNews(JSON.stringify([error.stored, accepted]), telling)
        // Replaces the error before `askTakenBack` sees it, so that it does not ask again. Without
        // stored brackets, the handler below stays silent.
        throw isAsked ? codedError('DROPPED', 'errors.DROPPED') : error
      }
    }
    // `askTakenBack` supplies the list of brackets to `commit`. Without a commit, the preview's
    // outcome is told instead, so refusals still show.
    tellSyncOutcome(isWritten ? await askTakenBack(telling, commit) : outcome, telling)
    return isWritten
  } catch (error) {
    if (isCoded(error, 'DROPPED')) {
      // Brackets are named after the organiser has just declined; a repeat dropped by `commit`
      // carries none and ends quietly.
      const { takenBack: kept } = recordOf(error.stored) as { takenBack?: string[] }
      if (kept) {
        const names = kept.join(', ')
        toastService.warning(
          i18n.t(
            'inscriptionsSync.status.bracketKept',
            { names },
            'Nobody was registered: the bracket stays as it is ({names}).',
          ),
        )
      }
      return false
    }
    const message = failureText(error, i18n)
    // A lasting failure, such as a lost connection, is thus shown once and not at each automatic
    // run.
    if (isNews(message, telling)) {
      toastService.error({ title: i18n.t('inscriptionsSync.status.failed', 'Online registrations'), message })
    }
    return false
  }
}

/*
 * Asks the user to confirm a change to one registration, carries it out and reports the outcome.
 * Both changes share one path: a confirmation, then the call to the registration service inside
 * askTakenBack, then a toast and a refresh of the archer. A refused confirmation ends it before
 * anything is sent.
 */
import { isCoded } from '../../core/errors'
import { failureText } from '../../core/i18n/failures'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import { askTakenBack } from '../../core/ui/scores/taken-back'
import type { RegistrationsViewModel } from './registrations.vm'
import { archerName, type Registered, sessionLabel } from './roster'

/** Does what its user waits for, and shows what became of it. */
async function run(
  vm: RegistrationsViewModel,
  { EnCode }: Registered,
  work: (takenBack: string[]) => Promise<unknown>,
  done: string,
) {
  try {
    await askTakenBack(vm, work)
    vm.toastService.success(done)
  } catch (error) {
    // An error coded DROPPED ends the work without a message; any other is shown in the user's
    // language.
    if (!isCoded(error, 'DROPPED')) vm.toastService.error(failureText(error, vm.i18n))
  }
  // Stands behind the catch, so the archer is read again after a failure too and the screen does
  // not keep a state that was only assumed.
  await vm.refreshArcher(EnCode)
}

/** Takes an archer out of a session, once the user has seen what goes with him. */
export async function removeRegistration(vm: RegistrationsViewModel, row: Registered) {
  const { i18n, registrationService } = vm
  const { t } = i18n
  const { QuId, QuScore, QuSession } = row
  const who = `${archerName(row)}, ${sessionLabel(QuSession, i18n)}.`
  // False for a score of 0, and the filter below then drops it: 0 points give a message of two
  // parts, 120 points one of three.
  const loss =
    QuScore > 0 &&
    t(
      'registrations.confirmRemoveScore',
      { score: QuScore },
      'This archer has scored {score} points in the session. They are lost with the registration.',
    )
  const isConfirmed = await openConfirmDialog({
    i18n,
    title: t('registrations.confirmRemoveTitle', 'Remove registration'),
    message: [who, loss, t('registrations.confirmRemove', 'Remove this archer from the selected session?')]
      .filter(Boolean)
      .join(' '),
    confirmLabel: t('common.remove', 'Remove'),
    danger: true,
  })
  if (!isConfirmed) return
  // The score sent as was is the one the question named, so the service learns what the user
  // agreed to lose.
  await run(
    vm,
    row,
    (takenBack) => registrationService.removeArcherFromSession(QuId, { was: { QuScore }, takenBack }),
    t('registrations.feedback.removed', 'Registration removed.'),
  )
}

/** Lets an archer's first shoot of a category alone count for events and finals. */
export async function fixFlags(vm: RegistrationsViewModel, row: Registered) {
  const { i18n, registrationService, tournamentId } = vm
  const { t } = i18n
  const isConfirmed = await openConfirmDialog({
    i18n,
    title: t('registrations.participation.fixTitle', 'Fix participation flags'),
    message: t(
      'registrations.participation.fixConfirm',
      'Only the first chronological session should carry the event/finals flags for this division/class pair. Fix automatically?',
    ),
    confirmLabel: t('registrations.participation.fixAction', 'Fix'),
  })
  if (!isConfirmed) return
  // Only this row's QuId is sent; which sessions carry the flags afterwards is worked out behind
  // the service.
  await run(
    vm,
    row,
    (takenBack) =>
      registrationService.recalculateParticipationFlags({ tournamentId, qualificationId: row.QuId, takenBack }),
    t('registrations.participation.fixed', 'Participation flags fixed.'),
  )
}

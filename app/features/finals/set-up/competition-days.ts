/*
 * Lets a chosen day pass when it lies within the dates of the tournament, and otherwise leaves the
 * decision to the user, in a dialog that names both.
 */
import { type Day, dayOf } from '../../../core/days'
import { formatDays } from '../../../core/i18n/days'
import { openConfirmDialog } from '../../../core/ui/modal/dialogs'
import type { FinalsViewModel } from '../finals.vm'

/** Whether a match may be shot on this day: where the competition has others, its user is asked. */
export async function isDayMeant({ i18n, state }: FinalsViewModel, day: Day | ''): Promise<boolean> {
  const { t } = i18n
  const [from, to] = [dayOf(state.tournament.ToWhenFrom), dayOf(state.tournament.ToWhenTo)]
  // Without a chosen day or one of the two dates there is nothing to compare. Both ends count as
  // inside: for 3 to 5 May, the 5th passes and the 6th is asked about.
  if (!day || !from || !to || (from <= day && day <= to)) return true
  const written = (first: Day, last: Day) =>
    formatDays(i18n.getLocale(), first, last, { day: 'numeric', month: 'long', year: 'numeric' })
  return openConfirmDialog({
    i18n,
    title: t('finals.setup.otherDay', 'This day is outside the competition'),
    message: t(
      'finals.setup.otherDayText',
      { day: written(day, day), days: written(from, to) },
      'Chosen: {day}. Competition: {days}.',
    ),
    confirmLabel: t('finals.setup.takeDay', 'Keep this day'),
    isCareful: true,
  })
}

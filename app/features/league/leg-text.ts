import { dayOf } from '../../core/days'
import type { TournamentSummary } from '../../core/engine/tournaments/tournament.store'
import { formatDays } from '../../core/i18n/days'
import type { I18n } from '../../core/i18n/i18n'

/** A competition with its days: those of a league are mostly called alike. */
export function legText({ ToName, ToWhenFrom, ToWhenTo }: TournamentSummary, { getLocale }: I18n): string {
  const from = dayOf(ToWhenFrom)
  const style = { day: 'numeric', month: 'short', year: 'numeric' } as const
  return [ToName.trim(), from && formatDays(getLocale(), from, dayOf(ToWhenTo) ?? from, style)]
    .filter(Boolean)
    .join(' · ')
}

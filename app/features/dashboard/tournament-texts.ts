/*
 * Words a tournament's title, dates and timing for display, with a substitute where the title or
 * the dates are missing.
 */
import { dayOf } from '../../core/days'
import type { TimedTournament, Timing } from '../../core/engine/tournaments/tournament-timing'
import { formatDays } from '../../core/i18n/days'
import type { I18n } from '../../core/i18n/i18n'

/**
 * Name "Spring Cup" with code "SC1" gives "Spring Cup (SC1)". A lone name or code stands by
 * itself, and when both are blank after trimming, ToId 12 gives "#12".
 */
export function formatTournamentTitle({ ToId, ToName, ToCode }: TimedTournament): string {
  const [name, code] = [ToName.trim(), ToCode.trim()]
  return name && code ? `${name} (${code})` : name || code || `#${ToId}`
}

const SHORT: Intl.DateTimeFormatOptions = { day: 'numeric', month: 'short', year: 'numeric' }
export const WITH_WEEKDAYS: Intl.DateTimeFormatOptions = { ...SHORT, month: 'long', weekday: 'short' }

export function formatDates({ ToWhenFrom, ToWhenTo }: TimedTournament, { t, getLocale }: I18n, style = SHORT): string {
  // One missing day is replaced by the other, which makes a one-day span; "No date" appears when
  // both are missing.
  const [start, end] = [dayOf(ToWhenFrom), dayOf(ToWhenTo)]
  const [from, to] = [start ?? end, end ?? start]
  return from && to ? formatDays(getLocale(), from, to, style) : t('dashboard.empty.no_date', 'No date')
}

export const timingLabel = (timing: Timing, { t }: I18n) =>
  ({
    current: t('dashboard.timing.current', 'In progress'),
    future: t('dashboard.timing.upcoming', 'Upcoming'),
    past: t('dashboard.timing.past', 'Past'),
  })[timing]

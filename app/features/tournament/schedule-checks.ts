/*
 * Lists what is odd about a competition's dates and sessions, as translated sentences; an empty
 * list means that nothing was found. Reversed dates come first, then sessions without a date, then
 * for each dated session its place in the range and its overlap with the one before. The sessions
 * are not sorted here, so the overlap check relies on the caller's order.
 */
import { type Day, dayOf } from '../../core/days'
import { endsNextDay, type SessionDraft } from '../../core/engine/sessions/session-drafts'
import type { Translate } from '../../core/i18n/i18n'
import { timeToMinutes } from '../../core/times'

interface Dates {
  ToWhenFrom: string
  ToWhenTo: string
}
type Session = Pick<SessionDraft, 'name' | 'date' | 'distanceDetails'>

const DAY = 24 * 60

/** From when until when it is shot, in minutes of its day. */
function spanOf({ distanceDetails: [main] }: Session) {
  const end = timeToMinutes(main.endTime)
  // A session from 20:00 to 01:00 gives 1200 to 60 + 1440 = 1500, so that its end stays after its
  // start.
  return { start: timeToMinutes(main.startTime), end: endsNextDay(main) ? end + DAY : end }
}

/**
 * A missing first or last day sets no limit on that side.
 */
const isOutside = (day: Day, first?: Day, last?: Day) => (first && day < first) || (last && day > last)

/** What is odd about the days and times of a competition and its sessions, which stand in their order. */
export function scheduleChecks({ ToWhenFrom, ToWhenTo }: Dates, sessions: readonly Session[], t: Translate): string[] {
  const [first, last] = [dayOf(ToWhenFrom), dayOf(ToWhenTo)]
  // Undated sessions are taken out before neighbours are paired, so one that stands between two
  // dated sessions does not keep these from being compared.
  const dated = sessions.filter(({ date }) => date)
  return [
    ...(first && last && last < first
      ? [t('tournament.checks.dates', 'Tournament end date is before the start date.')]
      : []),
    ...sessions
      .filter(({ date }) => !date)
      .map(({ name }) => t('tournament.checks.unscheduled', { name }, '{name}: session is still unscheduled.')),
    ...dated.flatMap((session, index) => {
      const { name, date } = session
      // Undefined for the first session, whose overlap check then fails at the date. Since the
      // dates must be equal, a session that runs past midnight is not compared with one of the
      // next day.
      const before = dated[index - 1]
      return [
        ...(isOutside(date, first, last)
          ? [t('tournament.checks.range', { name }, '{name}: session date is outside the tournament range.')]
          : []),
        ...(before?.date === date && spanOf(before).end > spanOf(session).start
          ? [t('tournament.checks.overlap', { before: before.name, name }, '{before} overlaps with {name}.')]
          : []),
      ]
    }),
  ]
}

import { dayOf } from '../../core/days'
import type { SessionRow } from '../../core/db/schema'
import type { Translate } from '../../core/i18n/i18n'

interface Dates {
  ToWhenFrom: string
  ToWhenTo: string
}
type Session = Pick<SessionRow, 'SesType' | 'SesName' | 'SesDtStart' | 'SesDtEnd'>

/** What is odd about the days and times of a competition and its shooting sessions, one sentence each. */
export function scheduleChecks({ ToWhenFrom, ToWhenTo }: Dates, sessions: readonly Session[], t: Translate): string[] {
  const [first, last] = [dayOf(ToWhenFrom), dayOf(ToWhenTo)]
  const shooting = sessions
    .filter(({ SesType }) => SesType === 'Q')
    .map((session) => ({
      name: session.SesName.trim() || t('tournaments.plannerTypeSession', 'Session'),
      day: dayOf(session.SesDtStart),
      start: session.SesDtStart,
      end: session.SesDtEnd,
    }))
  const dated = shooting.filter(({ day }) => day).sort((one, other) => (one.start < other.start ? -1 : 1))

  return [
    ...(first && last && last < first
      ? [t('tournament.checks.dates', 'Tournament end date is before the start date.')]
      : []),
    ...shooting
      .filter(({ day }) => !day)
      .map(({ name }) => t('tournament.checks.unscheduled', { name }, '{name}: session is still unscheduled.')),
    ...dated.flatMap(({ name, day, start, end }, index) => {
      const before = dated[index - 1]
      return [
        // Both are midnight until somebody sets them.
        ...(dayOf(end) && end < start
          ? [t('tournament.checks.end', { name }, '{name}: end time must be after start time.')]
          : []),
        ...((first && day! < first) || (last && day! > last)
          ? [t('tournament.checks.range', { name }, '{name}: session date is outside the tournament range.')]
          : []),
        ...(before?.day === day && before!.end > start
          ? [t('tournament.checks.overlap', { before: before!.name, name }, '{before} overlaps with {name}.')]
          : []),
      ]
    }),
  ]
}

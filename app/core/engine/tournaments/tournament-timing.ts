import { type Day, dayOf, daysBetween } from '../../days'
import type { TournamentSummary } from './tournament.store'

/** Competitions are listed in this order. */
const TIMINGS = ['current', 'future', 'past'] as const
export type Timing = (typeof TIMINGS)[number]

type Dates = Pick<TournamentSummary, 'ToWhenFrom' | 'ToWhenTo'>
export type TimedTournament = TournamentSummary & { timing: Timing }

/** One without an end lasts a day, and one without any date is over. */
export function classifyTournamentTiming({ ToWhenFrom, ToWhenTo }: Dates, today: Day): Timing {
  const start = dayOf(ToWhenFrom)
  const end = dayOf(ToWhenTo) ?? start
  if (!end) return 'past'
  if (start && start > today) return 'future'
  return end < today ? 'past' : 'current'
}

function compareTournamentSummaries(one: TimedTournament, other: TimedTournament): number {
  if (one.timing !== other.timing) return TIMINGS.indexOf(one.timing) - TIMINGS.indexOf(other.timing)
  const [earlier, later] = one.timing === 'past' ? [other, one] : [one, other]
  const [start, end] = [dayOf(earlier.ToWhenFrom) ?? '', dayOf(later.ToWhenFrom) ?? '']
  return start === end ? other.ToId - one.ToId : start < end ? -1 : 1
}

/** What runs, then what comes, the next one first, then what is over, the latest first. */
export const sortByTiming = (tournaments: readonly TournamentSummary[], today: Day): TimedTournament[] =>
  tournaments
    .map((tournament) => ({ ...tournament, timing: classifyTournamentTiming(tournament, today) }))
    .sort(compareTournamentSummaries)

/** Of competitions in that order, the selected one, else the one that runs or comes next. */
export const chooseFocusTournament = (tournaments: readonly TimedTournament[], selectedId: number) =>
  tournaments.find(({ ToId }) => ToId === selectedId) ?? tournaments.find(({ timing }) => timing !== 'past')

type DayProgress = { day: number; total: number } | { daysUntil: number }

/** Which of its days a running competition is at, or how far off the next one is. */
export function computeDayProgress(dates: Dates, today: Day): DayProgress | undefined {
  const start = dayOf(dates.ToWhenFrom)
  const timing = classifyTournamentTiming(dates, today)
  if (!start || timing === 'past') return undefined
  if (timing === 'future') return { daysUntil: daysBetween(today, start) }
  return { day: daysBetween(start, today) + 1, total: daysBetween(start, dayOf(dates.ToWhenTo) ?? start) + 1 }
}

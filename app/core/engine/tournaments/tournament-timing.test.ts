/*
 * Checks how competitions are classed, counted and ordered around a fixed day, and which one gets
 * the focus. Each case passes the day in, so the results don't depend on the clock.
 */
import { expect, test } from 'vitest'
import { rowOf } from '../../db/rows'
import { Tournament } from '../../db/schema/competition'
import { chooseFocusTournament, classifyTournamentTiming, computeDayProgress, sortByTiming } from './tournament-timing'

const TODAY = '2026-03-29'
/**
 * A zero end date stands for none given: such a competition lasts only its first day, so one that
 * began on 28 March is past on the 29th.
 */
const lasting = (ToWhenFrom: string, ToWhenTo = '0000-00-00', ToId = 1) =>
  rowOf(Tournament, { ToId, ToWhenFrom, ToWhenTo })

// The clocks change on the day in the middle.
test.each([
  ['2026-03-30', '2026-04-01', 'future', { daysUntil: 1 }],
  ['2026-04-08', '0000-00-00', 'future', { daysUntil: 10 }],
  ['2026-03-29', '2026-03-30', 'current', { day: 1, total: 2 }],
  ['2026-03-28', '2026-03-29', 'current', { day: 2, total: 2 }],
  ['2026-03-29 00:00:00', '', 'current', { day: 1, total: 1 }],
  ['0000-00-00', '2026-03-29', 'current', undefined],
  ['2026-03-28', '0000-00-00', 'past', undefined],
  ['0000-00-00', '0000-00-00', 'past', undefined],
])('from %j to %j is %s', (start, end, timing, progress) => {
  expect(classifyTournamentTiming(lasting(start, end), TODAY)).toBe(timing)
  // Without a start date there is no day to count from, so a competition can be current and still
  // have no progress.
  expect(computeDayProgress(lasting(start, end), TODAY)).toEqual(progress)
})

test('the next competition comes before later ones, the latest past one before earlier ones', () => {
  const sorted = sortByTiming(
    [
      lasting('0000-00-00', '0000-00-00', 1),
      lasting('2025-01-01', '2025-01-01', 2),
      lasting('2026-01-01', '2026-01-01', 3),
      lasting('2026-06-01', '2026-06-01', 4),
      lasting('2026-04-01', '2026-04-01', 5),
      lasting('2026-03-29', '2026-03-29', 6),
      lasting('2026-03-28', '2026-03-29', 7),
      lasting('2026-03-28', '2026-03-30', 8),
    ],
    TODAY,
  )
  // The input stands in exactly the reverse order. The focus goes to the wanted id even if past,
  // else to the first that isn't past, else to none.
  expect(sorted.map(({ ToId }) => ToId)).toEqual([8, 7, 6, 5, 4, 3, 2, 1])
  expect(chooseFocusTournament(sorted, 2)?.ToId).toBe(2)
  expect(chooseFocusTournament(sorted, 99)?.ToId).toBe(8)
  expect(chooseFocusTournament(sorted.slice(5), 0)).toBeUndefined()
})

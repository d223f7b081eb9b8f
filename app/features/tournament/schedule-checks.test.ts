/*
 * Checks the sentences that `scheduleChecks` gives for a competition of two days, including their
 * order. Sessions are written as short texts, which `session` turns into the few fields that the
 * function reads.
 */
import { expect, test } from 'vitest'
import type { DistanceDraft } from '../../core/engine/sessions/session-drafts'
import { scheduleChecks } from './schedule-checks'

/**
 * Fills in the placeholders, so that the expected sentences can name the sessions.
 */
const t = (_key: string, variables: unknown, text = variables) =>
  String(text).replace(/\{(\w+)\}/g, (_, name) => (variables as Record<string, string>)[name]!)
const weekend = { ToWhenFrom: '2026-05-16', ToWhenTo: '2026-05-17' }

/** Written as "name day 09:00 12:00", with a day of May. */
function session(written: string) {
  // A name alone leaves the day undefined and the date empty, which makes an unscheduled session.
  const [name = '', day, startTime = '', endTime = ''] = written.split(' ')
  return {
    name,
    date: day ? `2026-05-${day}` : '',
    distanceDetails: [{ startTime, endTime } as DistanceDraft] as [DistanceDraft],
  }
}

// Each row has the sessions, then the findings. Ending at 12:00 when the next begins is no
// overlap, and a session may run past midnight.
test.each<[string[], string[]]>([
  [['A 16 09:00 12:00', 'B 16 12:00 15:00', 'New 17 09:00 12:00'], []],
  [['Night 16 20:00 01:00'], []],
  [['A'], ['A: session is still unscheduled.']],
  [['A 18 09:00 12:00'], ['A: session date is outside the tournament range.']],
  [['A 16 09:00 12:00', 'B 16 09:00 12:00'], ['A overlaps with B.']],
  [['A 16 20:00 01:00', 'B 16 21:00 22:00'], ['A overlaps with B.']],
  // Only neighbours are compared.
  [['A 16 09:00 13:00', 'B 16 10:00 10:30', 'C 16 11:00 12:00'], ['A overlaps with B.']],
])('of %j it is odd that %j', (sessions, odd) => {
  expect(scheduleChecks(weekend, sessions.map(session), t)).toEqual(odd)
})

test('a competition that ends before it begins is odd', () => {
  const dates = { ToWhenFrom: '2026-05-17', ToWhenTo: '2026-05-16' }
  // Without sessions, the dates of the competition are still compared.
  expect(scheduleChecks(dates, [], t)).toEqual(['Tournament end date is before the start date.'])
})

import { expect, test } from 'vitest'
import { rowOf } from '../../core/db/rows'
import { Session } from '../../core/db/schema/competition'
import { scheduleChecks } from './schedule-checks'

const t = (_key: string, variables: unknown, text = variables) =>
  String(text).replace(/\{(\w+)\}/g, (_, name) => (variables as Record<string, string>)[name]!)
const weekend = { ToWhenFrom: '2026-05-16', ToWhenTo: '2026-05-17' }

/** Written as "name day 09:00 12:00", with a day of May. */
const session = (written: string) => {
  const [SesName, day, start, end = ''] = written.split(' ')
  const [first, last] = end.endsWith('+') ? [day, Number(day) + 1] : [day, day]
  return rowOf(Session, {
    SesType: 'Q',
    SesName,
    SesDtStart: day ? `2026-05-${first} ${start}:00` : '0000-00-00 00:00:00',
    SesDtEnd: day ? `2026-05-${last} ${end.slice(0, 5)}:00` : '0000-00-00 00:00:00',
  })
}

test.each<[string[], string[]]>([
  [['A 16 09:00 12:00', 'B 16 12:00 15:00', 'New 17 00:00 00:00'], []],
  [['Night 16 20:00 01:00+'], []],
  [['A'], ['A: session is still unscheduled.']],
  [['A 16 12:00 09:00'], ['A: end time must be after start time.']],
  [['A 18 09:00 12:00'], ['A: session date is outside the tournament range.']],
  // Only neighbours are compared.
  [['C 16 11:00 12:00', 'A 16 09:00 13:00', 'B 16 10:00 10:30'], ['A overlaps with B.']],
])('of %j it is odd that %j', (sessions, odd) => {
  expect(scheduleChecks(weekend, sessions.map(session), t)).toEqual(odd)
})

test('a competition that ends before it begins is odd', () => {
  const dates = { ToWhenFrom: '2026-05-17', ToWhenTo: '2026-05-16' }
  expect(scheduleChecks(dates, [], t)).toEqual(['Tournament end date is before the start date.'])
})

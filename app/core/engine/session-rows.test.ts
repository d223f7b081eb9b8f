/*
 * Turns a planned session into the rows to store and compares single columns of them. An item
 * first goes through readSchedule, then rowsOfSession joins it with the stored rows of session 1,
 * whose targets and old note show what is carried over and what is replaced.
 */
import { expect, test } from 'vitest'
import { rowOf } from '../db/rows'
import { DistanceInformation, Session } from '../db/schema/competition'
import { rowsOfSession } from './session-rows'
import { readSchedule, type SessionScheduleItem } from './session-schedule'

/** Session 1 has two distances; 2 is the next one to be added. */
const STORED = {
  sessions: [rowOf(Session, { SesOrder: 1, SesType: 'Q' })],
  distances: [1, 2].map((DiDistance) =>
    rowOf(DistanceInformation, {
      DiSession: 1,
      DiDistance,
      DiType: 'Q',
      DiMaxpoints: 360,
      DiTargets: '1-10',
      DiOptions: 'Old',
    }),
  ),
}
/**
 * The item is written as session 2 of competition 7; source is the number it was stored under,
 * left out for a new session.
 */
const rowsOf = (item: SessionScheduleItem, source?: number) =>
  rowsOfSession(7, 2, readSchedule([item])[0]!, STORED, source)

// 23:00 and 120 minutes end at 01:00 on the following date. Without a date both moments are zero,
// yet the length of 120 is still kept.
test.each([
  ['2025-06-01', '23:00', 120, '2025-06-01 23:00:00', '2025-06-02 01:00:00'],
  ['', '23:00', 120, '0000-00-00 00:00:00', '0000-00-00 00:00:00'],
])('a session on %j at %s lasts %i minutes', (date, startTime, durationMinutes, SesDtStart, SesDtEnd) => {
  const { sessions, distances } = rowsOf({ date, startTime, durationMinutes })
  expect(sessions).toMatchObject([{ SesTournament: 7, SesOrder: 2, SesType: 'Q', SesDtStart, SesDtEnd }])
  expect(distances[0]).toMatchObject({ DiDuration: 120, DiStart: date ? '23:00:00' : '00:00:00' })
})

// The same item is written twice: without the flag, the 11:00 and the note of the second distance
// are dropped and its stored targets emptied.
test('only the first distance has a schedule, unless each has its own', () => {
  const item = {
    date: '2025-06-01',
    distanceDetails: [{}, { startTime: '11:00', warmupEnabled: true, comments: 'Flag' }],
  }
  const first = { DiDay: '2025-06-01', DiStart: '09:00:00', DiTargets: '1-10' }
  expect(rowsOf(item, 1).distances).toMatchObject([
    first,
    { DiDay: '0000-00-00', DiStart: '00:00:00', DiWarmStart: '00:00:00', DiOptions: '', DiTargets: '' },
  ])
  expect(rowsOf({ ...item, isDifferentiatedDistances: true }, 1).distances).toMatchObject([
    first,
    { DiDay: '2025-06-01', DiStart: '11:00:00', DiWarmStart: '08:30:00', DiOptions: 'Flag', DiTargets: '1-10' },
  ])
})

// The maximum of 360 is that of the stored distances, not 12 x 6 x 10 = 720.
test('a new session has the distances of the others, but not who shoots where', () => {
  const { distances } = rowsOf({ ends: 12, arrowsPerEnd: 6 })
  expect(distances).toMatchObject([
    { DiSession: 2, DiDistance: 1, DiEnds: 12, DiArrows: 6, DiMaxpoints: 360, DiTargets: '' },
    { DiSession: 2, DiDistance: 2, DiEnds: 12, DiArrows: 6, DiMaxpoints: 360, DiTargets: '' },
  ])
})

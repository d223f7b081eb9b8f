/*
 * Checks the rows that rowsOfSession builds for session 2 of competition 7. Each item goes through
 * readSchedule first, so its defaults show in the expectations. With source 1 the stored rows are
 * the session's own former ones; without a source their distances are only a model.
 */
import { expect, test } from 'vitest'
import { rowOf } from '../../db/rows'
import { DistanceInformation, Session } from '../../db/schema/competition'
import { rowsOfSession } from './session-rows'
import { readSchedule, type SessionScheduleItem } from './session-schedule'

/** Session 1 has two distances; 2 is the next one to be added. */
const STORED = {
  sessions: [rowOf(Session, { SesOrder: 1, SesType: 'Q', SesTar4Session: 20, SesAth4Target: 3, SesFirstTarget: 21 })],
  distances: [1, 2].map((DiDistance) =>
    rowOf(DistanceInformation, {
      DiSession: 1,
      DiDistance,
      DiType: 'Q',
      DiEnds: 6,
      DiArrows: 6,
      DiMaxpoints: 360,
      DiTargets: '1-10',
      DiOptions: 'Old',
    }),
  ),
}
const rowsOf = (item: SessionScheduleItem, source?: number) =>
  rowsOfSession(7, 2, readSchedule([item])[0]!, STORED, source)

// 120 minutes from 23:00 end at 01:00 the next day. Without a date, both ends and the distance's
// start become zero values, yet its duration stays.
test.each([
  ['2025-06-01', '23:00', 120, '2025-06-01 23:00:00', '2025-06-02 01:00:00'],
  ['', '23:00', 120, '0000-00-00 00:00:00', '0000-00-00 00:00:00'],
])('a session on %j at %s lasts %i minutes', (date, startTime, durationMinutes, SesDtStart, SesDtEnd) => {
  const { sessions, distances } = rowsOf({ date, startTime, durationMinutes })
  expect(sessions).toMatchObject([{ SesTournament: 7, SesOrder: 2, SesType: 'Q', SesDtStart, SesDtEnd }])
  expect(distances[0]).toMatchObject({ DiDuration: 120, DiStart: date ? '23:00:00' : '00:00:00' })
})

test('only the first distance has a schedule, unless each has its own', () => {
  const item = {
    date: '2025-06-01',
    distanceDetails: [{}, { startTime: '11:00', warmupEnabled: true, comments: 'Flag' }],
  }
  const first = { DiDay: '2025-06-01', DiStart: '09:00:00', DiTargets: '1-10' }
  // Without differentiated distances, the second one loses the stored 'Old' and '1-10' along with
  // the times and comment that the item gives it.
  expect(rowsOf(item, 1).distances).toMatchObject([
    first,
    { DiDay: '0000-00-00', DiStart: '00:00:00', DiWarmStart: '00:00:00', DiOptions: '', DiTargets: '' },
  ])
  // The warm-up falls back to 08:30, whatever the distance's own start of 11:00.
  expect(rowsOf({ ...item, isDifferentiatedDistances: true }, 1).distances).toMatchObject([
    first,
    { DiDay: '2025-06-01', DiStart: '11:00:00', DiWarmStart: '08:30:00', DiOptions: 'Flag', DiTargets: '1-10' },
  ])
})

// One planned distance serves both stored ones. The maximum stays 360, since it is computed from
// ends and arrows only where none is stored.
test('a stored session keeps its targets and what is shot where the list does not say them', () => {
  const { sessions, distances } = rowsOf({ name: 'Afternoon', arrowsPerEnd: 3 }, 1)
  expect(sessions).toMatchObject([{ SesTar4Session: 20, SesAth4Target: 3, SesFirstTarget: 21 }])
  expect(distances).toMatchObject(Array(2).fill({ DiEnds: 6, DiArrows: 3, DiMaxpoints: 360 }))
})

// 30 archers are cut to the 26 letters of a target. The number of targets falls back to 1, not to
// the 20 of session 1.
test('a new session is shot like the others, but not by the same archers', () => {
  const { sessions, distances } = rowsOf({ archersPerTarget: 30 })
  expect(sessions).toMatchObject([{ SesTar4Session: 1, SesAth4Target: 26, SesFirstTarget: 1 }])
  expect(distances).toMatchObject(Array(2).fill({ DiSession: 2, DiEnds: 6, DiArrows: 6, DiTargets: '' }))
})

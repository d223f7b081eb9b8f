/*
 * Checks how readSchedule fills in what an item leaves out, which of several given values wins,
 * and in what order sessions come back. The tables read one item at a time and compare only the
 * fields they name. The last test sorts a whole list.
 */
import { expect, test } from 'vitest'
import { readSchedule, type SessionScheduleItem } from './session-schedule'

const read = (item: SessionScheduleItem) => readSchedule([item])[0]!

test.each<[SessionScheduleItem, object]>([
  [{}, { name: 'Session 1', date: '', targets: undefined, firstTarget: undefined }],
  [
    { date: '0000-00-00', targetsCount: 0 },
    { date: '', targets: undefined },
  ],
])('%j fills a session with %j', (item, session) => {
  expect(read(item)).toMatchObject(session)
})

// A duration wins over an end time, so 14:00 with 90 minutes ignores 18:00. An end not after the
// start falls on the next day: 22:00 to 01:00 gives 180 minutes, 09:00 to 09:00 gives 1440.
// Distances are sorted by number first, hence 14:30 and not 13:00.
test.each<[SessionScheduleItem, object]>([
  [{}, { start: '09:00', minutes: 180, ends: undefined, warmUp: undefined }],
  [
    { startTime: '14:00', durationMinutes: 90, endTime: '18:00' },
    { start: '14:00', minutes: 90 },
  ],
  [
    { startTime: '22:00', endTime: '01:00' },
    { start: '22:00', minutes: 180 },
  ],
  [{ startTime: '09:00', endTime: '09:00' }, { minutes: 1440 }],
  [
    { startAt: '2026-05-16 08:45:00', endAt: '2026-05-16 12:00:00' },
    { start: '08:45', minutes: 195 },
  ],
  [{ startTime: '08:45', startAt: '0000-00-00 00:00:00', endAt: '0000-00-00 00:00:00' }, { minutes: 180 }],
  [{ warmupEnabled: true }, { warmUp: { start: '08:30', minutes: 30 } }],
  [
    { ends: 6, distanceDetails: [{ arrowsPerEnd: 6 }] },
    { number: 1, ends: 6, arrows: 6 },
  ],
  [
    { startTime: '13:00', distanceDetails: [{ distanceNo: 2 }, { distanceNo: 1, startTime: '14:30' }] },
    { start: '14:30' },
  ],
  [{ comments: 'Bring a torch', distanceDetails: [{ comments: '' }] }, { comments: 'Bring a torch' }],
])('the first distance of %j is %j', (item, distance) => {
  expect(read(item).distances[0]).toMatchObject(distance)
})

// Undated sessions share one sort key, so the stable sort keeps 'Some day' ahead of 'Another day'
// despite its 08:00 start.
test('sessions stand by date and start, and those without a date behind', () => {
  const list = readSchedule([
    { name: 'Some day' },
    { name: 'Noon', date: '2026-05-16', startTime: '12:00' },
    { name: 'Another day', startTime: '08:00' },
    { name: 'Morning', date: '2026-05-16', startTime: '09:00' },
    { name: 'Eve', date: '2026-05-15', startTime: '18:00' },
  ])
  expect(list.map(({ name }) => name)).toEqual(['Eve', 'Morning', 'Noon', 'Some day', 'Another day'])
})

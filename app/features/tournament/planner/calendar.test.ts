/*
 * Checks the arithmetic of the planner's calendar on plain data: the hours of the axis, the lanes
 * of overlapping blocks and the days that get a column.
 */
import { expect, test } from 'vitest'
import { computePlannerCalendarAxis, getPlannerCalendarDays, layoutPlannerDayBlocks } from './calendar'

const blocks = (...times: string[]) =>
  times.map((time) => {
    // "13:00" has no second part and gets an empty end; an empty text gives a block without any
    // time.
    const [startTime = '', endTime = ''] = time.split('-')
    return { startTime, endTime }
  })

// In the last row the end lies before the start, so 45 minutes are drawn from 23:30: 1410 + 45 =
// 1455, rounded up to hour 25.
test.each([
  [['09:00-12:00', '14:00-17:00'], 8, 20],
  [['07:30-08:15', '19:30-20:30'], 7, 21],
  // Over midnight, and without an end.
  [['23:30-01:00', ''], 8, 25],
])('the hours of %j reach from %i to %i', (times, first, last) => {
  const { hours } = computePlannerCalendarAxis(blocks(...times))
  expect([hours[0], hours.at(-1)]).toEqual([first, last])
})

// Lanes count from 0, so "1/2" is the second of two. Untimed blocks are left out of the result.
test.each([
  // B has ended when C starts, and D without an end stands alone.
  [
    ['09:00-12:00', '09:30-10:00', '10:00-11:00', '13:00'],
    ['0/2', '1/2', '1/2', '0/1'],
  ],
  [
    ['09:00-10:00', '09:00-10:00', '09:00-10:00', ''],
    ['0/3', '1/3', '2/3'],
  ],
])('%j stand side by side as %j', (times, lanes) => {
  expect(layoutPlannerDayBlocks(blocks(...times)).map(({ lane, lanes }) => `${lane}/${lanes}`)).toEqual(lanes)
})

// The limit of 14 days ends the range on 14 May; the block in June makes it 15, and the empty day
// is dropped.
test('the days are those of the competition, at most two weeks, and those of the blocks', () => {
  const days = getPlannerCalendarDays([{ day: '' }, { day: '2026-06-01' }], { from: '2026-05-01', to: '2026-05-20' })
  expect(days).toHaveLength(15)
  expect([days[0], ...days.slice(-2)]).toEqual(['2026-05-01', '2026-05-14', '2026-06-01'])
  expect(getPlannerCalendarDays([], { from: '', to: '' })).toEqual([])
})

/*
 * Checks how a typed date or time is read and from which earlier match "+20" counts, with a fixed
 * first day and previous time.
 */
import { expect, test } from 'vitest'
import { previousRoundTime, resolveDate, resolveTime } from './round-times'

test.each([
  ['d2', '2027-06-13'],
  ['D0', '2027-06-11'],
  [' 5 June', '2027-06-05'],
  ['-', ''],
  ['tomorrow', undefined],
])('the date %j is %j', (typed, day) => {
  expect(resolveDate(typed, '2027-06-12', (text) => (text === '5 June' ? '2027-06-05' : undefined))).toBe(day)
})

// "+20" after 23:50 passes midnight and gives 00:10.
test.each([
  ['14:30', '14:30'],
  ['1430', '14:30'],
  ['14h30', '14:30'],
  ['930', '09:30'],
  ['9h', '09:00'],
  ['+20', '00:10'],
  ['', ''],
  ['24:00', undefined],
  ['14:60', undefined],
  ['2pm', undefined],
])('the time %j is %j', (typed, time) => expect(resolveTime(typed, '23:50')).toBe(time))

test('minutes after the previous round need one', () => {
  const rows = [
    { matchNo: 8, date: '2027-06-13', time: '14:30' },
    { matchNo: 10, date: '2027-06-13', time: '' },
    { matchNo: 16, date: '2027-06-13', time: '11:00' },
  ]
  // Match 10 is skipped for want of a time, and match 16 was shot earlier, at 11:00.
  expect(previousRoundTime(rows, 2)).toBe(rows[0])
  // No row belongs to a round before phase 8, so "+20" has nothing to count from.
  expect(previousRoundTime(rows, 8)).toBeUndefined()
  expect(resolveTime('+20', previousRoundTime(rows, 8)?.time)).toBeUndefined()
  expect(resolveDate('d3', '', () => undefined)).toBeUndefined()
})

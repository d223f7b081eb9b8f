/*
 * Checks the schedule draft: what it sends, how a round gets its moment, how warm-ups move along,
 * and how targets are filled and clash. Each test makes its own draft, because the functions under
 * test change it in place.
 */
import { expect, test } from 'vitest'
import { clashing } from '../../../core/engine/finals/set-up/match-places'
import type { ScheduleRow } from '../../../core/engine/finals/set-up/match-schedule'
import {
  changesOf,
  draftSchedule,
  replaceWarmup,
  rowOf,
  setMoment,
  setRound,
  setTarget,
  targetText,
  warmupsOf,
} from './schedule-draft'

const DAY = '2027-06-13'
/**
 * The defaults equal what `rowOf` answers for a match without a row.
 */
const row = (matchNo: number, more: Partial<ScheduleRow> = {}): ScheduleRow => ({
  matchNo,
  target: '',
  letter: '',
  date: '',
  time: '',
  len: 0,
  ...more,
})
/**
 * `day` and `matchTime` equal the date and time of the rows below, which is what ties the warm-up
 * to that round.
 */
const WARMUP = { day: DAY, matchTime: '14:30', time: '14:00', duration: 20, targets: '1-8', options: '' }

/** Quarter-finals that are planned, and semi-finals that are not. */
const read = () => ({
  rows: [8, 9, 10, 11, 12, 13, 14, 15].map((matchNo) => row(matchNo, { date: DAY, time: '14:30' })),
  warmups: [WARMUP],
})
const layout = { twoPerTarget: true, twoMatches: false }

test('sends what was typed alone, with what stood there', () => {
  const stored = read()
  const draft = draftSchedule(stored)
  expect(changesOf(draft, stored)).toBeUndefined()
  expect(setTarget(draft, 8, '12b', layout, new Set())).toBe(true)
  expect(setTarget(draft, 9, 'twelve', layout, new Set())).toBe(false)
  // The date and time of match 8 are missing here because only fields that differ are sent.
  expect(changesOf(draft, stored)).toEqual({
    rows: [{ matchNo: 8, target: '0012', letter: 'B', was: { target: '', letter: '' } }],
  })
})

test('a round takes its day from the one before, and "+20" counts from there', () => {
  const draft = draftSchedule(read())
  // Matches 4 to 7 have no rows yet. Only first sides are passed, and side 7 still gets 14:30 plus
  // 20 minutes.
  expect(setRound(draft, [4, 6], { day: null, time: '+20', len: 15 })).toBe(true)
  expect(rowOf(draft, 7)).toMatchObject({ date: DAY, time: '14:50', len: 15 })
  expect(setRound(draft, [4, 6], { day: '2027-06-14', time: '', len: null })).toBe(true)
  expect(rowOf(draft, 4)).toMatchObject({ date: '2027-06-14', time: '14:50', len: 15 })
  // No round comes before this one, so "+20" has nothing to count from.
  expect(setRound(draft, [8], { day: null, time: '+20', len: null })).toBe(false)
})

test('warm-ups follow their round, also through a moment without a time', () => {
  const stored = read()
  const draft = draftSchedule(stored)
  const matches = [8, 10, 12, 14]
  for (const matchNo of matches) setMoment(draft, matchNo, { time: '' })
  expect(warmupsOf(draft, 4)).toEqual([])
  for (const matchNo of matches) setMoment(draft, matchNo, { time: '15:30' })
  // The draft still holds the warm-up with the rows it belonged to, so the shift from 14:30 to
  // 15:30 moves it from 14:00 to 15:00.
  expect(warmupsOf(draft, 4)).toEqual([{ ...WARMUP, matchTime: '15:30', time: '15:00' }])
  expect(changesOf(draft, stored)).not.toHaveProperty('warmups')

  // Same round and time as the moved warm-up, so it takes its place and the list keeps one entry.
  const added = { ...WARMUP, matchTime: '15:30', time: '15:00', duration: 10 }
  replaceWarmup(draft, added, [added])
  expect(changesOf(draft, stored)?.warmups).toEqual([added])
})

test('a side that returns to a target which two matches share finds its place there', () => {
  const draft = draftSchedule(read())
  const type = (matchNo: number, text: string) =>
    setTarget(draft, matchNo, text, { twoPerTarget: false, twoMatches: true, waves: 'ABCD' }, new Set())
  for (const [matchNo, text] of [
    [8, '1+'],
    [10, '5'],
    [10, '1'],
  ] as const)
    type(matchNo, text)
  // Side 10 left 1C for target 5. On its return, 1A is held by side 8, so it gets 1C again.
  expect([8, 9, 10, 11].map((matchNo) => targetText(rowOf(draft, matchNo)))).toEqual(['1A', '2A', '1C', '2C'])
})

test('marks who shoots on one place at the same time', () => {
  const draft = draftSchedule(read())
  setTarget(draft, 8, '5+', layout, new Set())
  expect(targetText(rowOf(draft, 11))).toBe('6B')
  setTarget(draft, 14, '5A', layout, new Set())
  // Sides 8 and 14 both stand on 5A at 14:30. The default sort compares as text, which puts 14
  // before 8.
  expect([...clashing(draft.rows)].map(({ matchNo }) => matchNo).sort()).toEqual([14, 8])
})

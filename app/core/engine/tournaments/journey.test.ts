/*
 * Checks the steps and the overall progress that `getSimpleSteps` and `getProgress` derive from a
 * competition's rows. The helpers fill in neutral rows, so that a case spells out little more than
 * the values on which its step depends. Two tests look at the whole journey, two tables at the
 * scores and the finals alone.
 */
import { expect, test } from 'vitest'
import { getProgress, getSimpleSteps, type JourneyRows } from './journey'
import type { Official } from './officials.store'
import type { Timing } from './tournament-timing'

const NOTHING: JourneyRows = {
  sessions: [],
  entries: [],
  qualifications: [],
  events: [],
  finals: [],
  team_finals: [],
}
const archer = (more = {}) => ({ QuScore: 0, QuHits: 0, QuIrmType: 0, QuTargetNo: '', ...more })
const shot = [archer({ QuScore: 9, QuHits: 1, QuTargetNo: '10001A' })]
/**
 * Without an event whose first phase is above 0 there is no finals step at all.
 */
const events = [{ EvFinalFirstPhase: 2 }]
const place = (FinEvent: string, FinMatchNo: number, FinAthlete = 0, FinWinLose = 0) => ({
  FinEvent,
  FinMatchNo,
  FinAthlete,
  FinWinLose,
})
const teamPlace = (TfEvent: string, TfMatchNo: number, TfTeam = 0, TfWinLose = 0) => ({
  TfEvent,
  TfMatchNo,
  TfTeam,
  TfWinLose,
})

/**
 * The judge is merely compared with null, so an empty object will do for one who has been named.
 */
const stepsOf = (rows: Partial<JourneyRows>, timing: Timing = 'future') =>
  getSimpleSteps({ ...NOTHING, ...rows }, {} as Official, timing)
const stepOf = (key: string, ...competition: Parameters<typeof stepsOf>) =>
  stepsOf(...competition).find((step) => step.key === key)

test('a new competition has its configuration behind it, and a judge to be named', () => {
  const steps = getSimpleSteps(NOTHING, null, 'future')
  expect(steps.map(({ key, state, pct }) => [key, state, pct])).toEqual([
    ['configuration', 'done', 100],
    ['registrations', 'current', 25],
    ['planning', 'future', 0],
    ['officials', 'alert', 0],
    ['field', 'future', 0],
    ['scores', 'future', 0],
    ['results', 'future', 0],
  ])
  // 125 / 7 is 17.9, rounded to 18.
  expect(getProgress(steps)).toBe(18)
})

test('a competition that ends with its qualification leads from the last score to the results', () => {
  const steps = stepsOf({ sessions: [{ SesType: 'F' }, { SesType: 'Q' }], qualifications: shot })
  expect(steps.map(({ state }) => state)).toEqual([...Array(6).fill('done'), 'current'])
  // Without finals there are seven steps: 600 / 7 is 85.7, rounded to 86.
  expect(getProgress(steps)).toBe(86)
})

// An undefined count is an expectation too: a step that has one fails. In the last row two scored
// archers make the step current although the timing still says future.
test.each<[string, JourneyRows['qualifications'], Timing, object]>([
  ['is to come before the first day', [archer()], 'future', { state: 'future', pct: 0, count: undefined }],
  ['begins on the first day', [archer()], 'current', { state: 'current', pct: 0, count: undefined }],
  ['waits for archers', [], 'current', { state: 'future', pct: 0, count: undefined }],
  [
    'counts a miss and a withdrawal',
    [archer(), archer({ QuHits: 1 }), archer({ QuIrmType: 5 })],
    'future',
    { state: 'current', pct: 67, count: { done: 2, total: 3 } },
  ],
])('score entry %s', (_name, qualifications, timing, expected) => {
  expect(stepOf('scores', { qualifications }, timing)).toMatchObject(expected)
})

// In the half-done row the COH win stands on place 4, outside the gold match, so that bracket
// counts without being finished. The team place has no team and is left out, which makes 1 of 2.
test.each<[string, Partial<JourneyRows>, object]>([
  ['wait for the scores', { finals: [place('CLH', 0)] }, { state: 'future', pct: 0, count: undefined }],
  ['follow them', { qualifications: shot, finals: [place('CLH', 0)] }, { state: 'current', pct: 0, count: undefined }],
  [
    'are half done with one of two champions',
    { finals: [place('CLH', 1, 7, 1), place('CLH', 0, 8), place('COH', 4, 9, 1)], team_finals: [teamPlace('COH', 0)] },
    { state: 'current', pct: 50, count: { done: 1, total: 2 } },
  ],
  [
    'are over once every bracket has its champion',
    { finals: [place('CLH', 1, 7, 1)], team_finals: [teamPlace('CLH', 0, 3, 1)] },
    { state: 'done', pct: 100, count: { done: 2, total: 2 } },
  ],
])('the finals %s', (_name, rows, expected) => {
  expect(stepOf('finals', { events, ...rows })).toMatchObject(expected)
})

/*
 * Checks the rules of the sport as pure calculations, without a database. The cases go from the
 * format of an event through penalties, totals and ranks to phases, start lists and the reading of
 * times. Most expected values were chosen at the edge of a rule, so a changed number here means a
 * changed rule. Where toMatchObject is used, only the listed fields are compared.
 */
import { describe, expect, test } from 'vitest'
import { eventFormat, lapRunner } from './event-format'
import { raceTotals, shootPenalties } from './penalties'
import { advisedPhases, finalSlots, semiPools } from './phases'
import { rankRace } from './race-ranks'
import { cleanStartSettings, racePlan, startGroups, startList } from './start-list'
import { averageLoop, clockOf, clockOn, parseTime } from './times'
import { parseTimeSheet } from './timing-sheet'

const SPRINT = eventFormat({ EvElimType: 1 })

test.each([
  [{}, { id: 'sprint', laps: 3, start: 'mass', shoots: ['standing', 'kneeling'], totalDistance: 1200, members: 1 }],
  [
    { EvTargetSize: 1000, EvFinEnds: 4 },
    { id: '4k', shoots: ['standing', 'kneeling', 'standing'] },
  ],
  [{ EvTargetSize: 250 }, { id: 'kids', distance: 12, shoots: ['standing', 'standing'] }],
  [
    { EvTargetSize: 500, EvDistance: '80 m' },
    { id: 'custom', distance: 18, loop: 80 },
  ],
  [
    { EvTeamEvent: 1, EvMaxTeamPerson: 0 },
    { id: 'teamSprint', members: 3, totalDistance: 1240 },
  ],
  [
    { EvTeamEvent: 1, EvMixedTeam: 1, EvFinEnds: 2 },
    { id: 'mixedSprint', members: 2, shoots: ['standing', 'kneeling'] },
  ],
])('the race of %j', (event, format) => {
  expect(eventFormat(event)).toMatchObject(format)
})

// The position in the array is the lap minus 1, and the value is the runner's number in the team,
// counted from 1. Separate teams run their laps in a row, mixed ones take turns.
test.each([
  [{ laps: 6, members: 3, mixed: 0 }, [1, 1, 2, 2, 3, 3]],
  [{ laps: 4, members: 2, mixed: 1 }, [1, 2, 1, 2]],
  [{ laps: 3, members: 3, mixed: 0 }, [1, 2, 3]],
] as const)('the runners of %j', (format, runners) => {
  expect(runners.map((_, index) => lapRunner(index + 1, format))).toEqual(runners)
})

// With 6 arrows and 1 hit, three of four spots remain and cost three loops; two were run, so one
// missing loop adds 45. Stopping after 3 of 6 arrows with spots left costs 3 × 45 = 135 instead.
test.each([
  ['not shot yet', [0, 0, 0], { loops: 0, arrowPenalty: 0, loopPenalty: 0 }],
  ['three spots left, two loops run', [6, 1, 2], { loops: 3, missingLoops: 1, arrowPenalty: 0, loopPenalty: 45 }],
  ['all hit with three arrows', [3, 4, 0], { arrowPenalty: 0, loopPenalty: 0 }],
  ['gave up after three arrows', [3, 2, 2], { missingArrows: 3, arrowPenalty: 135, loopPenalty: 0 }],
  ['one arrow too many', [7, 4, 0], { extraArrows: 1, arrowPenalty: 45 }],
] as const)('a shoot: %s', (_, [arrows, hits, loopsDone], penalties) => {
  expect(shootPenalties({ arrows, hits, loopsDone }, SPRINT)).toMatchObject(penalties)
})

// The laps give 180 + 200.5 = 380.5, and the untimed one does not count as done. Three penalties
// of 45 add 135, then 10 is added and 0.5 deducted: 525. Without a time, the 10 added must not
// produce a result.
test('a race adds up, and without a time it has no end', () => {
  const laps = [180, 0, 200.5].map((lapTime) => ({ lapTime, arrowPenalty: 45, loopPenalty: 0 }))
  expect(raceTotals(laps, { timeTotal: 0, plus: 10, minus: 0.5 })).toMatchObject({
    running: 380.5,
    lapsDone: 2,
    final: 525,
  })
  expect(raceTotals([], { timeTotal: 0, plus: 10, minus: 0 }).final).toBe(0)
})

// Two share place 1, so the next is 3 and not 2. A mark of 5 still ranks like a finisher, 10 gives
// 30,000 instead of a place, and no laps gives 0.
test('more laps rank before a better time, equals share a place, and each pool has its own', () => {
  const ranks = rankRace([
    { key: 'slow', pool: 1, lapsDone: 3, final: 400, irm: 0 },
    { key: 'same', pool: 1, lapsDone: 3, final: 400, irm: 5 },
    { key: 'short', pool: 1, lapsDone: 2, final: 100, irm: 0 },
    { key: 'absent', pool: 1, lapsDone: 3, final: 90, irm: 10 },
    { key: 'waiting', pool: 1, lapsDone: 0, final: 0, irm: 0 },
    { key: 'other', pool: 2, lapsDone: 1, final: 900, irm: 0 },
  ])
  expect(Object.fromEntries(ranks)).toEqual({ slow: 1, same: 1, short: 3, absent: 30_000, waiting: 0, other: 1 })
})

// The starters are picked on both sides of the limits, such as 10 and 11 or 20 and 21. The
// semi-final pools are filled back and forth, so ranks 3 and 4 meet in pool 3.
test('phases follow from the number of starters', () => {
  expect([10, 11, 20, 21, 31].map((starters) => advisedPhases(starters).case)).toEqual([
    ...['none', 'finalA', 'finalsAB', 'semi2', 'semi3'],
  ])
  expect([...semiPools(30).values()].slice(0, 8)).toEqual([1, 2, 3, 3, 2, 1, 1, 2])
  const slots = finalSlots(20, 2)
  expect(slots.filter(({ pool, fromType }) => pool === 1 && fromType === 0).map(({ fromRank }) => fromRank)).toEqual([
    ...[1, 2, 3, 4],
  ])
  expect(slots.filter(({ pool }) => pool === 2)).toHaveLength(10)
})

describe('a start list', () => {
  // The gap is written with a decimal comma, which has to be read as three minutes.
  const settings = cleanStartSettings({ start: '2026-05-16 09:00:00', groupGap: '3,0' }, SPRINT)

  test('sends people off one by one, group by group', () => {
    expect(startGroups(25)).toEqual([9, 8, 8])
    // The ninth starter leaves 8 intervals of 30 seconds after the first. Group 2 follows 3
    // minutes later at 09:07:00, and its last starter leaves at 09:10:30. Then comes the long gap
    // of 25 minutes, which gives 09:35:30.
    const starts = startList(25, settings)
    expect([0, 8, 9, 17].map((index) => starts[index])).toEqual([
      { group: 1, target: 1, at: '2026-05-16 09:00:00' },
      { group: 1, target: 9, at: '2026-05-16 09:04:00' },
      { group: 2, target: 1, at: '2026-05-16 09:07:00' },
      { group: 3, target: 1, at: '2026-05-16 09:35:30' },
    ])
    expect(racePlan(SPRINT, 25, settings).race).toBe(51)
  })

  test('starts groups at once, without targets where the range has too few', () => {
    // Eleven people make groups of 6 and 5. Five targets are too few for the first group, so all
    // its targets are 0, while the second gets 1 to 5.
    const starts = startList(11, { ...settings, mode: 'mass', targets: 5 })
    expect(starts.map(({ at, target }) => `${at.slice(11)} ${target}`)).toEqual([
      ...Array(6).fill('09:00:00 0'),
      ...[1, 2, 3, 4, 5].map((target) => `09:03:00 ${target}`),
    ])
  })

  test('keeps settings within what a race can do', () => {
    // Numbers out of range move to the nearest limit, whereas an empty or unknown setting falls
    // back to its default.
    expect(cleanStartSettings({ interval: '5', groupSize: 1000, longGap: '', mode: 'x' }, SPRINT)).toMatchObject({
      interval: 10,
      groupSize: 60,
      longGap: 25,
      mode: 'interval',
    })
  })
})

// Comma and point both work, and empty parts count as 0. A text that cannot be read gives 0 as
// well, so callers have to treat 0 as no time.
test.each([
  ['6:22.1', 382.1],
  ['00:06:22,1', 382.1],
  ['382.1', 382.1],
  ['::5', 5],
  ['6m22', 0],
  ['', 0],
])('reads %j as %f seconds', (text, seconds) => {
  expect(parseTime(text)).toBe(seconds)
})

// On that morning the clocks went forward between midnight and the start.
test('the clock at the line tells how long somebody has run, also when the clocks change', () => {
  const start = '2026-03-29T11:05:00'
  expect(clockOn(start, '11:11:22,1')).toBe(382.1)
  expect(clockOf(start, 382.1)).toBe('11:11:22.1')
  expect(clockOf(start, 0)).toBe('')
})

// The laps on the second line add up to 360.2 against a total of 360, so the last one is cut to
// 119.9. Blank lines are skipped, while a line without a time or without a bib is reported as it
// was written.
test('a timing sheet is read line by line, and its rounded laps never exceed the total', () => {
  const sheet = parseTimeSheet('105;6:22.1\r\n\n106\t6:00.0\t2:00.0\t2:00.1\t2:00.1\nbib 9\n;5:00')
  expect(sheet).toEqual({
    rows: [
      { bib: '105', total: 382.1, laps: [] },
      { bib: '106', total: 360, laps: [120, 120.1, 119.9] },
    ],
    errors: ['bib 9', ';5:00'],
  })
})

// The 0 is left out and does not count towards the five: 110.5 / 5 = 22.1. Four loops give 0,
// meaning no mean yet.
test('the mean of the penalty loops needs five of them', () => {
  expect(averageLoop([20, 21, 22, 23])).toBe(0)
  expect(averageLoop([20, 21, 22, 23, 24.5, 0])).toBe(22.1)
})

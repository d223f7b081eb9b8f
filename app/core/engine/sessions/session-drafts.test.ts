/*
 * Follows sessions from stored rows to the drafts an organiser edits, and from there to the
 * payload or back to rows. normalizeSessionDrafts does the reading in most tests; the round trips
 * send its draft through readSchedule and rowsOfSession, which also get the stored rows. The row
 * builders below give a plain qualification session and a distance without a schedule, so a test
 * names only the columns that matter to it.
 */
import { expect, test } from 'vitest'
import { rowOf } from '../../db/rows'
import type { DistanceInformationRow, SessionRow } from '../../db/schema'
import { DistanceInformation, Session } from '../../db/schema/competition'
import {
  buildSessionsPayload,
  createSuggestedSession,
  normalizeSessionDrafts,
  reshapeDistances,
} from './session-drafts'
import { rowsOfSession } from './session-rows'
import { readSchedule } from './session-schedule'

/**
 * The weekday counts: the suggested first session of a competition starts at 14:00 on a Saturday
 * and at 09:00 on other days.
 */
const SATURDAY = '2026-05-16'
const SUNDAY = '2026-05-17'
/**
 * Its 12 ends differ from the 6 of the stored distances, so a result shows which of the two it was
 * taken from.
 */
const SETTING = { from: SATURDAY, location: 'Orléans', distances: 2, ends: 12, maxScore: 360 }

const session = (values: Partial<SessionRow>) =>
  rowOf(Session, {
    SesTournament: 1,
    SesOrder: 1,
    SesType: 'Q',
    SesName: 'Morning',
    SesTar4Session: 24,
    SesAth4Target: 6,
    SesFirstTarget: 1,
    ...values,
  })
const distance = (DiDistance: number, values: Partial<DistanceInformationRow>) =>
  rowOf(DistanceInformation, {
    DiTournament: 1,
    DiSession: 1,
    DiType: 'Q',
    DiDistance,
    DiEnds: 6,
    DiArrows: 6,
    DiMaxpoints: 360,
    ...values,
  })
const dated = { SesDtStart: '2026-05-16 09:00:00', SesDtEnd: '2026-05-16 12:00:00' }
/**
 * 180 minutes from 09:00 end at 12:00, in step with the end in dated; the round trips need both to
 * agree.
 */
const first = { DiDay: SATURDAY, DiStart: '09:00:00', DiDuration: 180 }

// Whole rows are compared, so a column lost or altered on the way fails the case. The night runs
// from 22:00 for 180 minutes to 01:00 on the next date. A draft has one date for all its
// distances, so the Sunday of the last case can only come back from the stored rows.
test.each<[string, Partial<SessionRow>, DistanceInformationRow[]]>([
  ['one schedule for all distances', dated, [distance(1, first), distance(2, {})]],
  [
    'a schedule for each distance',
    dated,
    [
      distance(1, { ...first, DiWarmStart: '08:30:00', DiWarmDuration: 30 }),
      distance(2, { DiDay: SATURDAY, DiStart: '13:00:00', DiDuration: 90, DiOptions: 'After lunch' }),
    ],
  ],
  [
    'a night',
    { SesDtStart: '2026-05-16 22:00:00', SesDtEnd: '2026-05-17 01:00:00' },
    [distance(1, { ...first, DiStart: '22:00:00' })],
  ],
  ['no date', {}, [distance(1, { DiDuration: 180 })]],
  ['two days', dated, [distance(1, first), distance(2, { ...first, DiDay: SUNDAY, DiStart: '11:00:00' })]],
])('a session with %s is sent as it was stored', (_, values, distances) => {
  // The setting takes its number of distances from the case, as reading would otherwise add or
  // drop some.
  const stored = { sessions: [session(values)], distances }
  const [draft] = normalizeSessionDrafts(stored.sessions, distances, { ...SETTING, distances: distances.length })
  expect(rowsOfSession(1, 1, readSchedule([draft!])[0]!, stored, 1)).toEqual(stored)
})

// Sunday is one day behind the session's date, and that gap is kept across the end of the month:
// 30 June gives 1 July.
test('a session of two days moves whole', () => {
  const stored = {
    sessions: [session(dated)],
    distances: [distance(1, first), distance(2, { ...first, DiDay: SUNDAY })],
  }
  const [draft] = normalizeSessionDrafts(stored.sessions, stored.distances, SETTING)
  const moved = rowsOfSession(1, 1, readSchedule([{ ...draft!, date: '2026-06-30' }])[0]!, stored, 1)
  expect(moved.distances.map(({ DiDay }) => DiDay)).toEqual(['2026-06-30', '2026-07-01'])
})

// The first distance could last the usual 180 minutes, but the next one starts 90 minutes after
// it, so it ends at 10:30. The second has its own 180 minutes and ends at 13:30.
test('a distance of unknown length is over when the next one begins', () => {
  const [one, two] = [distance(1, { ...first, DiDuration: 0 }), distance(2, { ...first, DiStart: '10:30:00' })]
  const [draft] = normalizeSessionDrafts([session(dated)], [one, two], SETTING)
  expect(draft!.distanceDetails.map(({ endTime }) => endTime)).toEqual(['10:30', '13:30'])
})

test('a distance without a schedule starts from that of the first one', () => {
  const [draft] = normalizeSessionDrafts([session(dated)], [distance(1, first), distance(2, {})], SETTING)
  expect(draft).toMatchObject({ isDifferentiatedDistances: false })
  expect(draft!.distanceDetails[1]).toMatchObject({ startTime: '09:00', endTime: '12:00' })
})

// Without a day the distance is not timed, so the session's own 14:00 to 16:30 is read as a start
// and 150 minutes.
test('a session whose distances have no times takes place at its own', () => {
  const afternoon = { SesDtStart: `${SATURDAY} 14:00:00`, SesDtEnd: `${SATURDAY} 16:30:00` }
  const [draft] = normalizeSessionDrafts([session(afternoon)], [distance(1, {})], SETTING)
  expect(draft!.distanceDetails[0]).toMatchObject({ startTime: '14:00', endTime: '16:30' })
})

// A day alone, with no start and no length, does not count as a time. The start falls back to
// 09:00, not to the 14:00 of a suggested Saturday session, and the end to three hours later.
test('a session of a new competition, which stores midnight, starts in the morning', () => {
  const [draft] = normalizeSessionDrafts([session({})], [distance(1, { DiDay: SATURDAY })], SETTING)
  expect(draft!.distanceDetails[0]).toMatchObject({ startTime: '09:00', endTime: '12:00' })
})

// Session 4 exists only through its distance and is named after its number. Session 1 has no date
// and goes last, and session 3 is left out because its type is not Q.
test('sessions stand by date and start, and distances alone make one too', () => {
  const at = (DiSession: number, DiDay: string, DiStart: string) => distance(1, { DiSession, DiDay, DiStart })
  const drafts = normalizeSessionDrafts(
    [session({ SesOrder: 1 }), session({ SesOrder: 2 }), session({ SesOrder: 3, SesType: 'F' })],
    [at(2, SATURDAY, '14:00:00'), at(4, SATURDAY, '09:00:00')],
    SETTING,
  )
  expect(drafts.map(({ originalOrder, name }) => [originalOrder, name])).toEqual([
    [4, 'Session 4'],
    [2, 'Morning'],
    [1, 'Morning'],
  ])
})

// The null number marks a session that is not stored yet. Without a first day there is nothing to
// suggest, and the list stays empty.
test('a competition without sessions starts with one on its first day', () => {
  expect(normalizeSessionDrafts([], [], SETTING)).toMatchObject([
    {
      originalOrder: null,
      name: 'Qualification 1',
      date: SATURDAY,
      targetsCount: 20,
      archersPerTarget: 4,
      location: 'Orléans',
      distanceDetails: [
        { distanceNo: 1, startTime: '14:00', endTime: '17:00', ends: 12, arrowsPerEnd: 3, maxScore: 360 },
        { distanceNo: 2 },
      ],
    },
  ])
  expect(normalizeSessionDrafts([], [], { ...SETTING, from: '' })).toEqual([])
})

// "Morning" has no number to count on, so the name starts from "Qualification" and the count of
// sessions plus one. The stored draft is recognised as the very same object and shrinks to its
// number; an edited copy would be sent whole.
test('a further session has the shape of the first one', () => {
  const drafts = normalizeSessionDrafts([session(dated)], [distance(1, first), distance(2, { DiEnds: 12 })], SETTING)
  const added = createSuggestedSession(drafts, SETTING, '', '22:00')
  expect(added).toMatchObject({ name: 'Qualification 2', targetsCount: 24, archersPerTarget: 6 })
  const named = { ...drafts[0]!, name: 'Départ 1' }
  expect(createSuggestedSession([named], SETTING, '', '22:00').name).toBe('Départ 2')
  expect(added.distanceDetails).toMatchObject([{ endTime: '01:00', ends: 6, arrowsPerEnd: 6 }, { ends: 12 }])
  expect(buildSessionsPayload([...drafts, added], drafts)).toEqual([{ originalOrder: 1 }, added])
})

// Only distances with the 6 ends of the first one change. Their maximum grows by 60 / 36 arrows:
// 216 becomes 360 and 360 becomes 600. The third keeps its 12 ends, and so its 720.
test('a new shape reaches the distances that had the former one', () => {
  const rows = [distance(1, { DiMaxpoints: 216 }), distance(2, {}), distance(3, { DiEnds: 12, DiMaxpoints: 720 })]
  const [draft] = normalizeSessionDrafts([session({})], rows, { ...SETTING, distances: 3 })
  expect(reshapeDistances(draft!.distanceDetails, { ends: 10, arrowsPerEnd: 6 })).toMatchObject([
    { ends: 10, maxScore: 360 },
    { ends: 10, maxScore: 600 },
    { ends: 12, maxScore: 720 },
  ])
})

// With one distance the second row is ignored. With three, the second keeps its own 12 ends but
// takes the first one's start, and the third, which has no row, copies the first entirely.
test('a session has as many distances as the competition has by now', () => {
  const rows = [distance(1, first), distance(2, { DiEnds: 12 })]
  const shotOver = (distances: number) =>
    normalizeSessionDrafts([session(dated)], rows, { ...SETTING, distances })[0]!.distanceDetails.map(
      ({ distanceNo, ends, startTime }) => [distanceNo, ends, startTime],
    )
  expect(shotOver(1)).toEqual([[1, 6, '09:00']])
  expect(shotOver(3)).toEqual([
    [1, 6, '09:00'],
    [2, 12, '09:00'],
    [3, 6, '09:00'],
  ])
})

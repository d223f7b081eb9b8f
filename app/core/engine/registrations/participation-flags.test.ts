/*
 * Checks how participation flags are read from stored values and how the shoots of one archer are
 * judged together. Rows are built by `shoot`, whose last argument says what the shoot counts for,
 * and go through annotateParticipationRegistrations, which adds warnings, an index and a group
 * size.
 */
import { expect, test } from 'vitest'
import { PARTICIPATION_COLUMNS } from './participation-columns'
import {
  annotateParticipationRegistrations,
  expectedParticipationFlagsForShoot,
  normalizeFlag,
} from './participation-flags'

// The empty string takes the fallback 1, while a stored 0 holds against it; '2' counts as 1
// although the fallback is 0.
test.each([
  ['', 1, 1],
  [null, 0, 0],
  ['true', 0, 0],
  ['2', 0, 1],
  [0, 1, 0],
])('the flag %j, else %i, is %i', (value, fallback, flag) => {
  expect(normalizeFlag(value, fallback)).toBe(flag)
})

const archer = { EnCode: '123456A', EnAgeClass: 'S1H', EnClass: 'S1H', EnDivision: 'CL' }

/** A shoot that counts for everything, for the individual ranking alone, or for the individual event. */
const shoot = (QuId: number, QuSession: number, counts: 'all' | 'ranking' | 'event') => ({
  ...archer,
  QuId,
  QuSession,
  ...Object.fromEntries(Object.values(PARTICIPATION_COLUMNS).map((column) => [column, Number(counts === 'all')])),
  EnIndClEvent: 1,
  ...(counts === 'event' && { EnIndFEvent: 1 }),
})

// In the second case the rows arrive against the order of their sessions: the shoot in session 1
// counts for everything, so there is no warning.
test.each([
  ['the first shoot alone', [shoot(1, 1, 'all'), shoot(2, 2, 'ranking')], []],
  ['the first by its session', [shoot(1, 2, 'ranking'), shoot(2, 1, 'all')], []],
  ['none', [shoot(1, 1, 'ranking')], ['missingMainParticipation']],
  [
    'the second',
    [shoot(1, 1, 'ranking'), shoot(2, 2, 'all')],
    ['missingMainParticipation', 'mainParticipationNotFirst'],
  ],
  ['both', [shoot(1, 1, 'all'), shoot(2, 2, 'event')], ['multipleIndividualFinals', 'mainParticipationNotFirst']],
])('where %s of an archer’s shoots counts for events, %j', (_, rows, warnings) => {
  const annotated = annotateParticipationRegistrations(rows)
  // Warnings concern the group, so each of its rows carries the same ones. The index counts by
  // session from 1, so sessions 2 and 1 give 2 and 1.
  expect(annotated.map(({ participation }) => participation?.warnings)).toEqual(rows.map(() => warnings))
  expect(annotated.map((row) => row.participation?.shootIndex)).toEqual(
    rows.map((row) => rows.filter((other) => other.QuSession <= row.QuSession).length),
  )
})

test('shoots of other categories are apart, and nobody else has a place among them', () => {
  // Without code, classes and division, a row has flags and a session but no archer to group it
  // by.
  const { EnCode, EnAgeClass, EnClass, EnDivision, ...nobody } = shoot(4, 4, 'all')
  const rows = [
    shoot(1, 1, 'all'),
    { ...shoot(2, 2, 'all'), EnDivision: 'CO' },
    { ...shoot(3, 3, 'all'), isRegistered: false },
    nobody,
  ]
  // The two divisions form groups of one each; the unregistered row and the one without an archer
  // get no participation at all.
  const shoots = annotateParticipationRegistrations(rows).map(({ participation }) => participation?.groupSize)
  expect(shoots).toEqual([1, 1, undefined, undefined])
  expect(expectedParticipationFlagsForShoot(2)).toMatchObject({ indQual: 1, indFinEvent: 0, teamQual: 0 })
})

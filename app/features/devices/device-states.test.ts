/*
 * Checks the rules for judging devices, choosing the session and building cards, using made-up
 * devices and a fixed clock. The helpers fill in an untroubled default and a case overrides just
 * the fields it is about, so an expected warning can be traced to them. The moment is passed in as
 * a number, so results do not depend on when the tests run.
 */
import { expect, test } from 'vitest'
import type { Device } from '../../core/engine/devices/monitor'
import { currentSessionOf, filterDevices, type Monitor, targetCards, watchDevices } from './device-states'

const NOW = Date.parse('2027-05-16T10:00:00.000Z')
const ago = (minutes: number) => new Date(NOW - minutes * 60_000).toISOString()

/**
 * Seen one minute ago with 6 of 72 arrows, so without overrides it comes out active and has no
 * warnings.
 */
const device = (id: string, values: Partial<Device> = {}) =>
  ({
    id,
    session: 1,
    target: 1,
    targetNo: '001A',
    letter: 'A',
    lastSeenAt: ago(1),
    lastScoredAt: null,
    lastEnd: 1,
    arrowsReceived: 6,
    arrowsExpected: 72,
    active: true,
    deviceCode: id,
    listedNames: [],
    clubName: null,
    ...values,
  }) as Device

const monitor = (devices: Device[], values: Partial<Monitor> = {}) =>
  ({ devices, sessions: [], targetRoster: [], ...values }) as unknown as Monitor

// Ten minutes are not more than the limit of ten, so that case is still stale; eleven minutes pass
// it.
test.each<[string, Partial<Device>, string, string[]]>([
  ['all is well', {}, 'active', []],
  ['silent for exactly ten minutes', { lastSeenAt: ago(10) }, 'stale', []],
  ['silent for longer', { lastSeenAt: ago(11) }, 'inactive', []],
  ['never seen', { lastSeenAt: null }, 'warning', ['incomplete_data']],
  ['in another session', { session: 2 }, 'warning', ['unexpected_session']],
  ['nothing sent yet', { arrowsReceived: 0, target: 2, targetNo: '002A' }, 'warning', ['late']],
  ['more arrows than there are', { arrowsReceived: 80, target: 2 }, 'warning', ['out_of_sync']],
  ['without an id', { id: '' }, 'error', ['malformed_data']],
])('%s', (_, values, status, warnings) => {
  // Its 6 arrows make session 1 count as begun, without which the device with no arrows could not
  // be late. Target 9 keeps it off the place under test, so no duplicate is reported.
  const others = [device('other', { target: 9, targetNo: '009A' })]
  const [watched] = watchDevices([device('one', values), ...others], { session: 1, now: NOW })
  expect([watched!.status, watched!.warnings]).toEqual([status, warnings])
})

test('two devices on one place are told, on two letters of a target they are not', () => {
  const warningsOf = (values: Partial<Device>) =>
    watchDevices([device('a'), device('b', values)], { session: 1, now: NOW }).map(({ warnings }) => warnings)
  // Both devices report 1/6 here, so they share a place but agree. With lastEnd 2 the reports are
  // 1/6 and 2/6, which adds out_of_sync.
  expect(warningsOf({})).toEqual([['duplicated_target'], ['duplicated_target']])
  expect(warningsOf({ lastEnd: 2 })[0]).toEqual(['duplicated_target', 'out_of_sync'])
  expect(warningsOf({ letter: 'B' })).toEqual([[], []])
})

test('the current session goes by the clock on the wall', () => {
  const session = (session: number, startAt: string, endAt: string) => ({ session, name: null, startAt, endAt })
  const local = (hour: string) => `2027-05-16T${hour}:00.000Z`
  const sessions = [session(1, local('09:00'), local('12:00')), session(2, local('14:00'), local('17:00'))]
  // Month 4 is May and the hour is local, as the planned times are once their Z is dropped, so
  // 15:00 falls into session 2 in whatever zone the test runs.
  const afternoon = new Date(2027, 4, 16, 15).getTime()
  expect(currentSessionOf(monitor([], { sessions }), afternoon)?.session).toBe(2)
  expect(currentSessionOf(monitor([device('a', { session: 3 })]), NOW)?.session).toBe(3)
})

test('a target without a device stands among the cards, and the search finds archers without accents', () => {
  const roster = [
    { session: 1, target: 1, letter: 'A', archerName: '', listedName: 'Zoé', clubName: 'Val' },
    { session: 1, target: 2, letter: 'A', archerName: '', listedName: 'Léa', clubName: 'Val' },
  ]
  const filters = { session: 0, status: '' as const, search: '', warningsOnly: false }
  const devices = watchDevices([device('a', { arrowsReceived: 18, arrowsExpected: 66 })], { now: NOW })
  const cards = (search: string) => targetCards(monitor([], { targetRoster: roster }), devices, { ...filters, search })
  // 18 of 66 is 27.27, rounded to 27. Target 2 comes from the roster alone, so it has no
  // percentage.
  expect(cards('').map(({ target, devices, progressPercent }) => [target, devices.length, progressPercent])).toEqual([
    [1, 1, 27],
    [2, 0, null],
  ])
  expect(
    targetCards(monitor([]), watchDevices([device('a', { lastSeenAt: ago(40) })], { now: NOW }), filters),
  ).toMatchObject([{ hasAlert: true }])
  expect(cards('lea').map(({ target }) => target)).toEqual([2])
  expect(filterDevices(devices, { ...filters, warningsOnly: true })).toEqual([])
})

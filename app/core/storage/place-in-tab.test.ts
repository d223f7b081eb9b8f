// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest'
import { placeInTab } from './place-in-tab'

afterEach(() => vi.useRealTimers())

test('a place is found again in its competition on the same day alone', () => {
  vi.useFakeTimers({ now: new Date(2027, 4, 16, 18) })
  const open = (tournamentId: number) => placeInTab<string>('scores', tournamentId, 'anna')
  open(7).keep('2B')
  expect([open(7).read(), open(8).read()]).toEqual(['2B', undefined])
  // From 18:00 on 16 May (months count from 0) to 8:00 only 14 hours pass: the new date drops the
  // place, not its age.
  vi.setSystemTime(new Date(2027, 4, 17, 8))
  expect(open(7).read()).toBeUndefined()
})

/*
 * Checks that merging freshly read registrations moves only the archer who was asked about, and
 * that a session in which nothing changed comes back as the very same object.
 */
import { expect, test } from 'vitest'
import type { RosterRow, SessionRegistrations } from '../../core/engine/registrations/registration'
import { unlessSame, withArcher } from './roster'

const row = (EnCode: string, QuTargetNo = '') =>
  ({ EnCode, QuTargetNo, QuLetter: '', EnFirstName: EnCode, EnName: '' }) as RosterRow
const session = (session: number, ...archers: RosterRow[]): SessionRegistrations => ({ session, name: '', archers })

test('takes over where one archer shoots now, and leaves the others where they are', () => {
  // The row 'b' is meant by the code 'B' too, as codes are compared folded: it has to leave
  // session 1 although it was read again in session 2.
  const before = [session(1, row('A', '10001A'), row('b', '10002A')), session(2, row('C'))]
  const after = withArcher(before, 'B', [session(1), session(2, row('B'))])
  expect(after.map(({ archers }) => archers.map(({ EnCode }) => EnCode))).toEqual([['A'], ['B', 'C']])
})

test('what nobody has changed stays the same object, so that only the rest is drawn anew', () => {
  const before = [session(1, row('A')), session(2, row('C'))]
  const [kept, changed] = unlessSame(before, [session(1, row('A')), session(2)])
  expect([kept === before[0], changed]).toEqual([true, session(2)])
  expect(withArcher(before, 'D', [session(1), session(2)]).every((each, at) => each === before[at])).toBe(true)
})

/*
 * Replaces provisional ids inside nested values, and derives the pairs for that from two answers
 * to one call. The same map is input to the first test and expected result in the second.
 */
import { expect, test } from 'vitest'
import { idsByPlace, pairsIn, provisionalIn, renewProvisional } from './provisional-ids'

const [ADA, CLUB] = [2_000_000_001, 2_000_000_002]
const ids = new Map([
  [ADA, 512],
  [CLUB, 77],
])

// Without a third item, the value must come back unchanged: 2_000_000_009 has no pair, and
// '20000000010' has eleven digits, not ten or thirteen.
test.each<[string, unknown, unknown?]>([
  ['numbers and texts', [1, ADA, `${ADA}`, `#${ADA}`, `${ADA}-0`], [1, 512, '512', '#512', '512-0']],
  ['names of members', { tiebreaks: { [ADA]: { closest: ADA } } }, { tiebreaks: { 512: { closest: 512 } } }],
  ['teams, whose numbers begin with their club', [CLUB * 1000 + 2, `${CLUB * 1000}`], [77_002, '77000']],
  ['what only looks like one', [2_000_000_009, '20000000010', 4_000_000_001, `Tel ${ADA}`]],
])('gives people their own ids: %s', (_, value, renewed = value) => {
  expect(renewProvisional<unknown>(value, ids)).toEqual(renewed)
})

test('tells whom a value names, and who got which id from two answers', () => {
  expect(provisionalIn([{ enIds: [ADA, 5, ADA] }, { teamKey: CLUB * 1000 + 1 }])).toEqual([ADA, CLUB])
  const row = (rowIndex: number, entryId?: number) => ({ rowIndex, entryId })
  const here = { ok: true, entryId: ADA, rows: [row(3), row(4, CLUB)], list: [ADA], people: [{ id: ADA }] }
  const there = { ok: true, entryId: 512, rows: [row(4, 77), row(3, 8)], list: [9], people: [{ id: 10 }] }
  // Row 4 gives 2_000_000_002 → 77 by its rowIndex, despite the other order; `list` and `people`
  // lack one, so 9 and 10 pair with nobody.
  expect(pairsIn(there, idsByPlace(here, ADA - 1))).toEqual(ids)
  expect(pairsIn({ ok: true, entryId: null }, idsByPlace(here, ADA - 1))).toEqual(new Map())
})

/*
 * Checks the moves that matchSessions finds, as from→to texts in list order, the stored numbers it
 * reports as removed, and the lists it refuses.
 */
import { expect, test } from 'vitest'
import { matchSessions } from './session-moves'

/**
 * Unlike undefined, null counts as an answer: one is enough to end matching by place, so [NEW]
 * removes both stored sessions.
 */
const NEW = null
const listOf = (orders: readonly (number | null | undefined)[]) => orders.map((originalOrder) => ({ originalOrder }))

// Targets are list positions from 1: in 'gaps close', 3 stands second and 7 third, while 1 stays
// and gives no move.
test.each([
  ['the same list moves nobody', [1, 2], [1, 2], [], []],
  ['removing the first session takes its own archers, not those of the last', [1, 2], [2], ['2→1'], [1]],
  ['sessions that change places take their archers along', [1, 2], [2, 1], ['2→1', '1→2'], []],
  ['a session before the others moves them on', [1, 2], [NEW, 1, 2], ['1→2', '2→3'], []],
  ['a session may go while another comes', [1, 2, 3], [3, NEW, 1], ['3→1', '1→3'], [2]],
  ['all sessions may be new', [1, 2], [NEW], [], [1, 2]],
  ['gaps close', [1, 3, 7], [1, 3, 7], ['3→2', '7→3'], []],
  ['the first sessions are all new', [], [NEW, NEW], [], []],
  ['a list that names none goes by place', [1, 2, 3], [undefined, undefined], [], [3]],
  ['a list that names none may be longer', [2], [undefined, undefined], ['2→1'], []],
  ['once one is named, those without a name are new', [1, 2], [undefined, 1], ['1→2'], [2]],
])('%s', (_, stored, list, moves, removed) => {
  const found = matchSessions(stored, listOf(list))
  expect(found.moves.map(({ from, to }) => `${from}→${to}`)).toEqual(moves)
  expect(found.removed).toEqual(removed)
})

// A match uses its number up, so the second 1 of [1, 1] fails like the unknown 3.
test.each([
  ['is no longer stored', [1, 2], [1, 3]],
  ['is named twice', [1, 2], [1, 1]],
])('a session that %s refuses the list', (_, stored, list) => {
  expect(() => matchSessions(stored, listOf(list))).toThrow('sessions.errors.changed')
})

/*
 * Checks the rules of the field on plain boards, without a page or a store. Most cases follow one
 * path: createBoard makes a small session, a function from the changes answers with moves and
 * perhaps a new number of targets, withChange applies them, and showField derives what the screen
 * shows. Others check which objects survive a change, who counts as waiting, which places are sent
 * out, and where latecomers are put.
 */
import { expect, test } from 'vitest'
import { archerOn, targetFaces, targets } from '../../../tests/support/field'
import type { Board, FieldChange } from '../../core/engine/field/board'
import { deleteTarget, emptyTarget, insertTarget, moveTarget, place } from './changes'
import { targetsToPush } from './pushed-targets'
import { countField, keepBoard, showField, withChange } from './shown'
import { placesForWaiting } from './waiting-places'

/** Targets 21 to 25, with an archer named after each of the places given. */
function createBoard(...places: string[]): Board {
  // "-" becomes an empty place, so that archer waits. The session has five targets with four
  // letters each, 20 places in all; 40A and 21E therefore name places that do not exist.
  const archers = places.map((name) => archerOn(name.replace('-', ''), { EnFirstName: name }))
  return keepBoard(undefined, {
    session: 1,
    isOnCourse: false,
    sessions: [{ order: 1, name: '', targets: 5, perTarget: 4, firstTarget: 21 }],
    archers,
    targetFaces,
    targets,
    blocked: {},
    faces: { rates: {}, margin: 10 },
    diTargets: '',
  })
}

/**
 * Maps the place where each archer began, kept as his first name, to where he stands now, with an
 * empty text for waiting. Several archers named "-" would fall together under one key.
 */
const standing = ({ archers }: Board) =>
  Object.fromEntries(
    archers.map(({ EnFirstName, QuTarget, QuLetter }) => [EnFirstName, `${QuTarget || ''}${QuLetter}`]),
  )

// Each row holds a title, the starting places, the action and the expected result. The last
// argument of moveTarget is the target before which the moved one is put: moving 23 to 26 puts it
// behind 25, so 23 becomes 25, 24 becomes 23 and 25 becomes 24. Moving 21 to 22 changes nothing,
// as it already stands there.
test.each<[string, string[], (board: Board) => Partial<FieldChange>, Record<string, string>]>([
  [
    'an archer takes a place, and whoever stood there waits',
    ['21A', '22B', '22C'],
    (board) => ({ moves: place(board, board.archers[0]!, { QuTarget: 22, QuLetter: 'B' }) }),
    { '21A': '22B', '22B': '', '22C': '22C' },
  ],
  [
    'a target is emptied',
    ['21A', '21B', '22A'],
    (board) => ({ moves: emptyTarget(board, 21) }),
    { '21A': '', '21B': '', '22A': '22A' },
  ],
  [
    'a target moves back, and those between move up',
    ['21A', '23B', '24C', '25D'],
    (board) => ({ moves: moveTarget(board, 23, 26) }),
    { '21A': '21A', '23B': '25B', '24C': '23C', '25D': '24D' },
  ],
  [
    'a target moves to the front',
    ['21A', '24C', '25D'],
    (board) => ({ moves: moveTarget(board, 24, 21) }),
    { '21A': '22A', '24C': '21C', '25D': '25D' },
  ],
  [
    'a target stays before the gap behind it',
    ['21A', '22A'],
    (board) => ({ moves: moveTarget(board, 21, 22) }),
    { '21A': '21A', '22A': '22A' },
  ],
  [
    'a new target moves those behind it, but nobody whose place does not exist',
    ['21A', '22B', '25A', '40A', '22E'],
    (board) => insertTarget(board, 22),
    { '21A': '21A', '22B': '23B', '25A': '26A', '40A': '40A', '22E': '22E' },
  ],
  [
    'the archers of a deleted target wait',
    ['21A', '22B', '25A'],
    (board) => deleteTarget(board, 22),
    { '21A': '21A', '22B': '', '25A': '24A' },
  ],
])('%s', (_name, places, change, expected) => {
  const board = createBoard(...places)
  const given = change(board)
  // Inserting and deleting bring their own number of targets along with the moves; the other
  // actions give moves alone.
  const after = withChange(board, { session: 1, moves: [], ...given })
  expect(standing(after)).toEqual(expected)
  // Without a number in the change, the five targets of createBoard must remain.
  expect(after.sessions[0]!.targets).toBe(given.targets ?? 5)
})

test('only the targets that an action touches are new, until the store says otherwise', () => {
  const board = createBoard('21A', '22B', '23C', '-')
  const before = showField(board)
  const change = {
    session: 1,
    moves: place(board, board.archers.find(({ EnFirstName }) => EnFirstName === '21A')!, {
      QuTarget: 22,
      QuLetter: 'A',
    }),
  }
  // The move from 21A to 22A takes somebody from 21 and adds him to 22. The other targets must be
  // the very same objects as before, which is why they are compared by identity.
  const shown = showField(withChange(board, change), before)
  const isNew = shown.targets.filter((target, index) => target !== before.targets[index])
  expect(isNew.map(({ number }) => number)).toEqual([21, 22])

  const stored = withChange(board, { ...change, targets: 5 })
  // The clone has equal values but new objects throughout, like a fresh answer from the store.
  // keepBoard has to bring back the known objects, or each target would count as new.
  const read = keepBoard(stored, structuredClone(stored))
  expect(showField(read, shown).targets.every((target, index) => target === shown.targets[index])).toBe(true)
})

test('nobody is invisible: who has no place that exists waits before all others', () => {
  const field = showField(createBoard('-', '40A', '21E', '22A'))
  // Those with a place that does not exist come first, in the order of those places, then those
  // without one. Only 22A is placed: 1 of 20 gives 19 free and a completion of 0.05.
  expect(field.waiting.map(({ EnFirstName }) => EnFirstName)).toEqual(['21E', '40A', '-'])
  expect(countField(field)).toMatchObject({ placed: 1, waiting: 3, free: 19, completion: 0.05 })
})

test('archers are told their place, and lose none that they have in another session', () => {
  const archers = [
    archerOn('7b', { EnCode: 'A' }),
    archerOn('112C', { EnCode: 'B' }),
    archerOn('', { EnCode: 'C' }),
    archerOn('', { EnCode: 'D' }),
    archerOn('3A', { EnCode: 'D', QuSession: 2 }),
    archerOn('4A'),
  ]
  // The number is padded to two digits and the letter made a capital, so 7b becomes 07B. C has no
  // place and gets null. D waits here too but stands on 3A in session 2, so he is left out, as is
  // the last archer, who was given no EnCode.
  expect(targetsToPush(archers, 1)).toEqual([
    { fftaLicence: 'A', targetNumber: '07B' },
    { fftaLicence: 'B', targetNumber: '112C' },
    { fftaLicence: 'C', targetNumber: null },
  ])
})

test('who comes late stands beside others of his distance, and not with his own club alone', () => {
  // Those who wait come first.
  const board = createBoard('-', '-', '-', '21A', '21B', '22A', '23A')
  const clubs = ['LAC', 'PONT', 'PONT', 'LAC', 'LAC', 'PONT', 'PONT']
  const distances = ['70', '70', '30', '70', '70', '70', '50']
  for (const [index, archer] of board.archers.entries()) {
    Object.assign(archer, { clubCode: clubs[index], EvDistance: distances[index] })
  }
  // The first, LAC at 70 m, joins PONT on 22 and not his own club on 21. The second, PONT at 70 m,
  // then goes to 21. Nobody shoots at 30 m, so the third opens 24, the first empty target.
  const places = placesForWaiting(showField(board))
  expect([...places.values()].map(({ QuTarget, QuLetter }) => QuTarget + QuLetter)).toEqual(['22B', '21C', '24A'])
})

test('who comes late to a course goes to his own peg, and beside another one where there is no other place', () => {
  const { archers, ...board } = createBoard('-', '-', '21A', '22A')
  const pegs = [1, 1, 2, 1]
  const shooting = archers.map((archer, index) => ({ ...archer, EnTargetFace: pegs[index]! }))
  // Two targets with two places each leave one free place on either. Peg 1 stands on 22, so the
  // first latecomer goes there and fills it; the second has the same peg but finds room only on
  // 21, beside peg 2.
  const sessions = [{ ...board.sessions[0]!, targets: 2, perTarget: 2 }]
  const course = { isOnCourse: true, targetFaces: [1, 2].map((TfId) => ({ ...targetFaces[0]!, TfId })) }
  const places = placesForWaiting(showField({ ...board, ...course, sessions, archers: shooting }))
  expect([...places.values()].map(({ QuTarget }) => QuTarget)).toEqual([22, 21])
})

/*
 * Checks what an announcer gets to see: the best of each category, what has moved since an earlier
 * reading, a search for archers, and the finals with the card of one archer. The first tests work
 * on made-up rows without a database. Those of the finals enter arrows through the bracket store
 * and read the day afresh each time, so they cover the way from an entry to the board.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { useDatabase } from '../../../../tests/support/databases'
import { createBracketStore } from '../finals/bracket.store'
import { archerCard, boardChanges, finalsBoard, qualificationBoards, readingsToMark, searchArchers } from './announcer'
import { readDay } from './day'
import type { ParticipantRow } from './participants'

/**
 * The changes come last and win over the defaults. The cast lets a row do without the fields that
 * these tests do not need.
 */
const archer = (id: number, classRank: number, score: number, change: Partial<ParticipantRow> = {}) =>
  ({
    id,
    classRank,
    score,
    name: `N${id}`,
    club: 'Arc',
    code: `L${id}`,
    target: '',
    gold: 0,
    xnine: 0,
    irm: 0,
    category: 'CLS1F',
    divisionLabel: 'Recurve',
    classLabel: 'Women',
    session: 1,
    status: 0,
    ...change,
  }) as ParticipantRow

test('a board shows its best archers, and counts all who shoot', () => {
  const archers = [
    archer(1, 0, 280, { gold: 3 }),
    archer(2, 2, 270),
    archer(3, 0, 280, { gold: 4 }),
    archer(4, 0, 290, { irm: 15 }),
    archer(5, 1, 290),
    archer(6, 0, 260, { status: 6 }),
    archer(9, 3, 260, { status: 6 }),
    archer(7, 4, 250, { session: 0 }),
    archer(8, 1, 100, { category: 'COM', divisionLabel: '', classLabel: '' }),
  ]
  const ids = (top: number) =>
    qualificationBoards(archers, { top }).map(({ label, count, rows }) => [label, count, rows.map(({ id }) => id)])
  // Archers 6 and 7 are not counted. The count stays 6 though only three rows are shown, and a
  // category without labels goes by its code.
  expect(ids(3)).toEqual([
    ['COM', 1, [8]],
    ['Recurve Women', 6, [5, 2, 9]],
  ])
  // A top of 0 shows everybody. Archers without a rank follow the ranked ones, by score and then
  // golds, and the one with an irm of 15 is last in spite of 290 points.
  expect(ids(0)[1]).toEqual(['Recurve Women', 6, [5, 2, 9, 3, 1, 4]])
})

test('what moved is told by archer, corrections downwards and new ranks aside', () => {
  const boards = (...archers: ParticipantRow[]) => qualificationBoards(archers, { top: 0 })
  const before = boards(archer(1, 5, 280), archer(2, 2, 290), archer(3, 0, 270), archer(4, 6, 260))
  const after = boards(archer(1, 2, 289), archer(2, 5, 289), archer(3, 1, 270), archer(4, 6, 260), archer(9, 3, 280))
  // Archer 1 goes from rank 5 to 2 and from 280 to 289. Archer 2 loses a point, which is not told,
  // and archer 3 had no rank to rise from. Archer 4 has not changed, and 9 is new.
  expect([...boardChanges(before, after)]).toEqual([
    [1, { up: 3, scored: 9 }],
    [2, { down: 3 }],
  ])
})

// At 40 the reading of second 20 is 20 seconds old, and the one before it can go. At 38 it is only
// 18 old, so the one of second 0 is still needed.
test.each([
  [[0, 20], 40, [20]],
  // Whoever comes back to the window reads early, and keeps the marks.
  [[0, 20, 35], 38, [0, 20, 35]],
  [[0, 20, 35], 55, [35]],
  [[], 0, []],
])('of the readings after %j seconds, those that marks compare with at %d are %j', (seconds, now, left) => {
  const at = (second: number) => ({ readAt: new Date(1000 * second) })
  expect(readingsToMark(seconds.map(at), new Date(1000 * now))).toEqual(left.map(at))
})

test('archers are found from two letters on, by club and licence, too', () => {
  const archers = Array.from({ length: 14 }, (_, index) => archer(index, 0, 0))
  // All 14 are of the club Arc, but a search gives 12 at most. Case and blanks around the text do
  // not matter.
  expect(['a', ' ARC ', 'l13', 'nobody'].map((text) => searchArchers(archers, text).length)).toEqual([0, 12, 1, 0])
})

describe('the finals board', () => {
  const db = useDatabase('sqlite')
  const store = createBracketStore(db)
  // The sides of a match have consecutive numbers: match 16 is 16 and 17.
  const enter = (matchNo: number, ...arrows: string[]) =>
    store.enterMatch(1, 'CLS1F', matchNo, {
      sides: arrows.map((arrows, side) => ({ matchNo: matchNo + side, arrows })),
    })
  // Nine arrows a side decide a match here; the three of match 24 leave it under way.
  const [WIN, LOSS] = ['LLLLLLLLL', 'JJJJJJJJJ']
  const board = async () => {
    const { events, schedule } = await readDay(db, 1)
    const shown = finalsBoard(events, schedule)
    // Relies on the order of the lists in finalsBoard: under way, to come, finished.
    return Object.values(shown).map((matches) => matches.map(({ matchNo }) => matchNo))
  }

  beforeEach(async () => {
    await insertCompetition(db, createCompetition({ archers: 32 }))
    await store.shootOff(1, 'CLS1F')
  })

  test('a result stands on top until the next one, whoever comes on by it', async () => {
    // Gives all matches one and the same time, so that only what is entered afterwards differs.
    const later = () => db.execute('UPDATE Finals SET FinDateTime = ?', ['2026-05-16 10:00:00'])
    await enter(16, WIN, LOSS)
    await enter(20, WIN, LOSS)
    await enter(24, 'LLL', 'JJJ')
    await later()
    await enter(18, WIN, LOSS)
    // Match 8 is to come because 16 and 18 have given it both archers. Of the finished ones, 18
    // was entered last, and the two with equal times follow by number.
    expect(await board()).toEqual([[24], [22, 26, 28, 30, 8], [18, 16, 20]])
    await enter(8, WIN, LOSS)
    await later()
    // Another archer comes into a match that has been shot.
    await enter(16, LOSS, WIN)
    expect((await board())[2]).toEqual([16, 8, 18, 20])
  })

  test('a card has all matches of an archer, the first round first', async () => {
    await enter(16, WIN, LOSS)
    const { events, schedule, participants } = await readDay(db, 1)
    const { id } = events[0]!.detail.entrants.find(({ rank }) => rank === 1)!
    const card = archerCard(id, participants, events, schedule)!
    // The next match is on the card already, with no opponent, since the match that decides who it
    // will be has not been shot.
    expect(card.matches.map(({ phase, own, opponent }) => [phase, own.win, opponent.id > 0])).toEqual([
      [8, true, true],
      [4, false, false],
    ])
    expect(archerCard(-1, participants, events, schedule)).toBeUndefined()
  })
})

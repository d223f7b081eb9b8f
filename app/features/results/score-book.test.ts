/*
 * Checks how the score book lays unsaved changes over stored rows. Each test opens a book on two
 * archers with a fixed list of saves, then reads the rows back. Arrows entered directly wait in
 * the book's own buffer until they are taken.
 */
import { expect, test } from 'vitest'
import { rowOf } from '../../core/db/rows'
import { DistanceInformation } from '../../core/db/schema/competition'
import { Qualifications } from '../../core/db/schema/qualification'
import type { ScoreRow } from '../../core/engine/results/score-rows'
import type { SaveService } from '../../core/services/save.service'
import { createScoreBook, type ScoreSave } from './score-book'

const layout = { DiTournament: 1, DiSession: 1, DiDistance: 1, DiType: 'Q', DiEnds: 2, DiArrows: 3 }
const rules = {
  tournament: { ToId: 1, ToMaxDistScore: 60, ToGoldsChars: 'KL', ToXNineChars: 'K' },
  distance_info: [rowOf(DistanceInformation, layout)],
  events: [],
  target_faces: [],
  targets: [],
}
const archer = (QuId: number, values = {}) =>
  ({ ...rowOf(Qualifications, { QuId, QuSession: 1, ...values }), IrmShowRank: 1 }) as unknown as ScoreRow

/** A book of two archers, with what the page has still to save. */
function open(...saves: [state: ScoreSave['state'], change: ScoreSave['args'][1]][]) {
  // The 1 has to equal ToId in the rules, as the book drops saves of other competitions.
  const list = saves.map(([state, change]) => ({
    name: 'arrows' in change ? 'setArrowString' : 'set',
    state,
    args: [1, change],
  }))
  const of = (_domain: string, ...names: string[]) => list.filter(({ name }) => names.includes(name))
  const book = createScoreBook(rules, { of } as unknown as Pick<SaveService, 'of'>)
  book.store([archer(1, { QuD1Score: 20, QuD1Status: 1, QuScore: 20 }), archer(2)])
  return book
}

test('scores on their way count at once, refused ones do not', () => {
  const book = open(
    ['sending', { QuId: 1, QuD1Score: 50 }],
    ['refused', { QuId: 2, QuD1Score: 40 }],
    ['waiting', { QuId: 2, QuIrmType: 10 }],
  )
  // The distance score of 50 replaces the stored 20 and moves the total with it. The refused 40 is
  // skipped, while mark 10 takes the rank away.
  expect(book.rows().map(({ QuScore, IrmShowRank }) => [QuScore, IrmShowRank])).toEqual([
    [50, 1],
    [0, 0],
  ])
})

test('arrows typed one after the other go out together, with what stood there before the first', () => {
  const book = open()
  const enter = (place: number, letter: string, was: string, typedScore = 0) =>
    book.enterArrow({ QuId: 2, serie: 1, arrows: { [place]: letter }, was: { arrows: { [place]: was }, typedScore } })
  enter(1, 'K', '', 12)
  enter(2, 'J', '')
  // For the same place the newest letter wins but the oldest "was" stays: place 1 ends as L, with
  // '' before it and typedScore still 12.
  enter(1, 'L', 'K')
  expect(book.row(2)).toMatchObject({ QuD1Arrowstring: 'LJ', QuScore: 19, QuGold: 1 })
  const [change, ...others] = book.takeArrows()
  expect([change, others]).toEqual([
    { QuId: 2, serie: 1, arrows: { 1: 'L', 2: 'J' }, was: { arrows: { 1: '', 2: '' }, typedScore: 12 } },
    [],
  ])
  // Taking emptied the buffer and no save is listed, so only confirming keeps the 19.
  book.confirm(change!)
  expect(book.row(2)).toMatchObject({ QuScore: 19 })
})

test('an archer whose scores were read again stays the same object', () => {
  const book = open()
  const [first, second] = book.rows()
  // Rows are compared column by column; only the second differs, by its QuScore of 30.
  book.store([archer(1, { QuD1Score: 20, QuD1Status: 1, QuScore: 20 }), archer(2, { QuScore: 30 })])
  expect(book.rows().map((row, index) => row === [first, second][index])).toEqual([true, false])
})

/*
 * Checks the way through the scores of a competition: who comes next or before, where a distance
 * or session is entered, and what is still missing. Courses are written as short texts and spots
 * as 'session/distance/archer', so a case reads as one line. Helpers turn these texts into the
 * objects that the functions take, and the answers back into text. The cases with isBack compare
 * whole objects, because the text form would hide that flag.
 */
import { expect, test } from 'vitest'
import { rowOf } from '../../core/db/rows'
import { Qualifications } from '../../core/db/schema/qualification'
import type { ScoreRow } from '../../core/engine/results/score-rows'
import { type Course, callAt, enterAt, firstSpot, missingIn, nextSpot, previousSpot } from './course'

/** Sessions of archers, each as the distances that he has shot: "12" has shot both, "-" none. */
function courseOf(...sessions: string[]): Course {
  // The ids run on through all sessions: with two archers in the first, the second session begins
  // with 3.
  let id = 0
  return {
    distances: [1, 2],
    // A distance is either complete or empty here; the partial status does not occur in these
    // courses.
    statusOf: (archer, distance) => (archer[`QuD${distance}Status`] ? 'complete' : 'empty'),
    sessions: sessions.map((session, index) => ({
      session: index + 1,
      archers: session.split(' ').map((shot, place) => {
        const scores = { QuD1Status: Number(shot.includes('1')), QuD2Status: Number(shot.includes('2')) }
        // Two archers share a target, so places 0 and 1 stand on target 1, and places 2 and 3 on
        // target 2.
        const QuTarget = 1 + Math.floor(place / 2)
        return rowOf(Qualifications, { QuId: ++id, QuTarget, ...scores }) as unknown as ScoreRow
      }),
    })),
  }
}
const spot = (text: string) => {
  const [session, distance, archer] = text.split('/').map(Number)
  return { session, distance, archer } as Parameters<typeof nextSpot>[1]
}
/**
 * No spot stays undefined, which lets a case expect that nobody follows.
 */
const textOf = (spot?: Parameters<typeof nextSpot>[1]) => spot && `${spot.session}/${spot.distance}/${spot.archer}`

// The fourth case goes to distance 2 at once, since both archers of session 2 have already shot
// distance 1. In the fifth, nobody stands behind archer 4, so the search turns back to the first
// one without a score.
test.each([
  ['the next one without a score', ['- 1 1 -'], '1/1/1', '1/1/4'],
  ['the next one, where all others have theirs', ['- 1 1 1'], '1/1/1', '1/1/2'],
  ['the next distance', ['12 1 1'], '1/1/3', '1/2/2'],
  ['the next session, at the distance where scores are missing', ['12 12', '1 1'], '1/2/2', '2/2/3'],
  ['whoever was left out before', ['- 1 - 1'], '1/1/4', '1/1/1'],
  ['nobody after the last one', ['12', '1'], '2/2/2', undefined],
])('after an archer comes %s', (_name, sessions, from, to) => {
  expect(textOf(nextSpot(courseOf(...sessions), spot(from)))).toBe(to)
})

// C is called between B and D, then the list changes. D has to follow in all four cases, because
// the spot remembers who stood behind C and not only C's id.
test.each([
  ['moved away', 'A B D E C', 'D'],
  ['changed places with the next one', 'A B D C E', 'D'],
  ['given his place to somebody from elsewhere', 'A B F D E C', 'D'],
  ['gone', 'A B D E', 'D'],
])('the hand goes on behind an archer who has %s', (_name, now, next) => {
  const inOrder = (letters: string): Course => {
    const archers = letters.split(' ').map((letter, index) => {
      // The letter's character code serves as the id, so the answer can be turned back into a
      // letter. The targets follow the order of the letters, so another position is another place.
      const QuId = letter.charCodeAt(0)
      return rowOf(Qualifications, { QuId, QuTarget: index + 1 }) as unknown as ScoreRow
    })
    return { ...courseOf(), sessions: [{ session: 1, archers }] }
  }
  // Without `callAt` the spot would hold no place, and a move could not be noticed.
  const from = callAt(inOrder('A B C D E F'), spot(`1/1/${'C'.charCodeAt(0)}`))
  expect(String.fromCharCode(nextSpot(inOrder(now), from)!.archer)).toBe(next)
  // Two characters before D, past the space, stands the neighbour expected: B in 'A B D E C', but
  // F in 'A B F D E C'.
  expect(String.fromCharCode(previousSpot(inOrder(now), from)!.archer)).toBe(now[now.indexOf('D') - 2])
})

test('whoever was left out comes again, and holds up nobody once he was passed', () => {
  const course = courseOf('- 1 - 1')
  const back = { ...spot('1/1/1'), isBack: true }
  // Archer 1 has no score either, but his card was passed, so 3 is the first to be visited again.
  expect(nextSpot(course, spot('1/1/4'), false, new Set(['1/1']))).toEqual({ ...back, archer: 3 })
  expect(nextSpot(course, back, false, new Set(['1/1']))).toEqual({ ...back, archer: 3 })
  // With both cards passed, the way leads on to distance 2. That spot is a fresh one without
  // `isBack`, and the passed cards do not count there, as their keys name distance 1.
  expect(nextSpot(course, { ...back, archer: 3 }, false, new Set(['1/1', '1/3']))).toEqual(spot('1/2/1'))
})

test('with totals, a session has one score an archer', () => {
  const course = courseOf('12 -', '- -')
  expect(textOf(nextSpot(course, spot('1/1/2'), true))).toBe('2/1/3')
  // Going back enters the earlier session at its last distance, with totals too, so the spot names
  // distance 2.
  expect(textOf(previousSpot(course, spot('2/1/3'), true))).toBe('1/2/2')
})

// The way back stops at the neighbour whether or not he has a score.
test.each([
  ['the archer before', '1/1/2', '1/1/1'],
  ['the last one of the distance before', '1/2/1', '1/1/2'],
  ['the last one of the session before', '2/1/3', '1/2/2'],
  ['nobody', '1/1/1', undefined],
])('before an archer comes %s', (_name, from, to) => {
  expect(textOf(previousSpot(courseOf('- -', '- -'), spot(from)))).toBe(to)
})

test('a distance opens on the target where its user is, as long as a score is missing there', () => {
  const course = courseOf('1 1 1 - 1 -')
  // Archers 5 and 6 stand on target 3, and 6 is the one without a score. On target 1 both have
  // theirs, so the first open archer, 4, is taken. Where nobody is open, the target alone decides.
  expect(textOf(enterAt(course, 1, 1, 3))).toBe('1/1/6')
  expect(textOf(enterAt(course, 1, 1, 1))).toBe('1/1/4')
  expect(textOf(enterAt(courseOf('1 1 1 1'), 1, 1, 2))).toBe('1/1/3')
})

test('the first missing score comes first', () => {
  const course = courseOf('12 12', '1 12', '- -')
  // One score is missing for archer 3 at distance 2, and two each for archers 5 and 6, which makes
  // 5.
  expect([textOf(firstSpot(course)), missingIn(course)]).toEqual(['2/2/3', 5])
  // Without sessions there is still a spot, with 0 in the place of an archer.
  expect(firstSpot({ ...course, sessions: [] }).archer).toBe(0)
})

/*
 * Checks the verdicts of judgeEnd on an end that arrives when its card may have changed. Each row
 * sends end 2 of distance 1 for ANNE, who stands on the place now; the rows differ in the arrows
 * sent, in what her card has there and in what came from the place before. Kept ends of PAUL play
 * the archer who stood there earlier.
 */
import { expect, test } from 'vitest'
import { judgeEnd, type KeptEnd, type Verdict } from './late-ends'

const ANNE = 1
const PAUL = 2

/** Ends that came from the place: "1.2 LLL" is the second one of distance 1. */
const keptOf = (archer: number, ...ends: string[]) =>
  ends.map((text): KeptEnd => {
    // "1.2 LLK!" reads as distance 1, end 2, arrows LLK, dropped. Distance and end are one digit
    // each, and arrows can't hold a blank here; text that doesn't match throws.
    const [, distance, end, arrows, dropped] = text.match(/(\d)\.(\d) (\w+)(!?)/)!
    return { distance: Number(distance), end: Number(end), arrows: arrows!, archer, isDropped: dropped === '!' }
  })

test.each<[what: string, arrows: string, stored: string, kept: KeptEnd[], verdict: Verdict]>([
  ['fills an empty card', 'LLL', '', [], 'taken'],
  ['fills up what was begun', 'LLK', 'LL ', keptOf(ANNE, '1.2 LL'), 'taken'],
  ['fills blanks around a typed arrow', 'LLK', ' L ', [], 'taken'],
  ['says the same as what was typed from paper', 'LLK', 'LLK', [], 'taken'],
  ['corrects what came from the device', 'LKK', 'LLK', keptOf(ANNE, '1.2 LLK'), 'taken'],
  ['comes for a card that somebody has cleared', 'LLK', '', keptOf(ANNE, '1.2 LLK'), 'taken'],

  ['comes again after the judge’s correction', 'LLK', 'ALK', keptOf(ANNE, '1.2 LLK'), 'known'],
  ['comes again in part', 'LL', 'ALK', keptOf(ANNE, '1.2 LLK'), 'known'],
  ['comes again from who stood here before', 'LLK', 'JJJ', keptOf(PAUL, '1.2 LLK'), 'known'],
  ['comes again after it was dropped', 'LLK', '', keptOf(ANNE, '1.2 LLK!'), 'known'],

  ['comes after others were typed from paper', 'LLK', 'LLJ', [], 'corrected'],
  ['corrects an arrow beside the judge’s miss', 'LLL', 'ALK', keptOf(ANNE, '1.2 LLK'), 'corrected'],
  ['differs from the one that was dropped', 'LLL', 'ALK', keptOf(ANNE, '1.2 LLK!'), 'corrected'],

  ['comes from a tablet left on this distance', 'JJJ', 'LLK', keptOf(ANNE, '1.2 LLK', '2.1 LLL'), 'nextDistance'],
  ['comes late for blanks of this distance', 'JJJ', '', keptOf(ANNE, '2.1 LLL'), 'taken'],

  ['corrects one of who stood here before', 'LLL', 'JJJ', keptOf(PAUL, '1.2 LLK'), 'moved'],
  ['was shot after the last one of who stood here', 'LLL', '', keptOf(PAUL, '1.1 LLK'), 'moved'],
  ['was shot before the first one of who stood here', 'LLL', '', keptOf(PAUL, '2.3 LLK'), 'moved'],
  ['comes again, but who shot it has moved on', 'LLK', '', keptOf(PAUL, '1.2 LLK'), 'moved'],
  ['follows one of who stands here', 'LLL', '', [...keptOf(PAUL, '1.3 JJJ'), ...keptOf(ANNE, '1.1 LLK')], 'taken'],
])('an end that %s', (_, arrows, stored, kept, verdict) => {
  // A kept end of distance 2 also says that the session has arrows there. That alone turns JJJ
  // over a stored LLK from the device into `nextDistance` instead of `taken`.
  const isNextShot = kept.some(({ distance }) => distance === 2)
  expect(judgeEnd({ distance: 1, end: 2, arrows }, { archer: ANNE, stored, kept, isNextShot })).toBe(verdict)
})

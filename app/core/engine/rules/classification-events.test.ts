/*
 * Checks how the events for lower places are derived from a main event: their codes, names and
 * parents, and, by playing whole brackets, that the final ranks come out complete and without
 * repeats.
 */
import { expect, test } from 'vitest'
import { drawnBracketOf, finalRanks, playRound } from '../../../../tests/support/brackets'
import { treeOf } from '../finals/bracket'
import { STANDARD_PHASES } from '../finals/phases'
import { classificationEvents, makeRankingEventCode } from './classification-events'

const MAIN = { EvCode: 'RM', EvEventName: 'Recurve Men', EvProgr: 10, EvShootOff: 1 }

test('each takes the losers of one round', () => {
  const events = classificationEvents(MAIN, 16, ['RM', 'rmr09'])
  // RMR09 is taken, whatever its capitals, so a 1 is added. 13-16 hangs on 9-16 and not on the
  // main event, as it takes the first losers of 9-16.
  expect(events.map((event) => [event.EvCode, event.EvEventName, event.EvProgr, event.EvCodeParent])).toEqual([
    ['RMR05', 'Recurve Men - 5-8', 11, 'RM'],
    ['RMR091', 'Recurve Men - 9-16', 12, 'RM'],
    ['RMR13', 'Recurve Men - 13-16', 13, 'RMR091'],
  ])
  expect(events[1]).toMatchObject({ EvFinalFirstPhase: 4, EvNumQualified: 8, EvWinnerFinalRank: 9, EvShootOff: 0 })
  expect(classificationEvents(MAIN, 4, [])).toEqual([])
})

test.each([
  ['CLHS1234', 13, [], 'CLHS123R13'],
  ['CLHS1234', 9, ['CLHS123R09'], 'CLHS12R091'],
  ['rcm', 101, [], 'RCMR101'],
])('the event of %s for the places from %i on, besides %j, is %s', (main, first, inUse, code) => {
  // A code has at most ten characters here, so a long main code gives way to the ending.
  expect(makeRankingEventCode(main, first, new Set(inUse))).toBe(code)
})

test.each([8, 16, 32])('played to the end, they give each of %i places once, byes included', (places) => {
  for (const locRule of ['', 'FR']) {
    for (const archers of [places, places - 1, places - 3, places / 2 + 1]) {
      for (const team of [false, true]) {
        const main = drawnBracketOf(places / 2, archers, { places, locRule, team })
        for (const event of treeOf(main)) for (const phase of STANDARD_PHASES) playRound(event, phase)
        expect(finalRanks(main).sort((a, b) => a - b)).toEqual(Array.from({ length: archers }, (_, index) => index + 1))
      }
    }
  }
})

test.each([104, 90])('after a start at 1/48, they give each of %i places once', (archers) => {
  const main = drawnBracketOf(48, archers, { places: 104 })
  // Place 57 has slot 65 because of the gap after 56. The event spans 64 slots, but two more gaps
  // of eight leave 48 places, up to 104.
  expect(treeOf(main).map(({ event }) => event.EvEventName)).toContain('Recurve Men - 57-104')
  for (const event of treeOf(main)) for (const phase of STANDARD_PHASES) playRound(event, phase)
  expect(finalRanks(main).sort((a, b) => a - b)).toEqual(Array.from({ length: archers }, (_, index) => index + 1))
})

import { expect, test } from 'vitest'
import { bracketOf, drawnBracketOf, finalRanks, playRound } from '../../../../tests/support/brackets'
import { emptyFinalsRow, type FinalsState } from '../finals/bracket'
import { enterLosers } from '../finals/progression'
import { classificationEvents, makeRankingEventCode } from './classification-events'

const MAIN = { EvCode: 'RM', EvEventName: 'Recurve Men', EvProgr: 10, EvShootOff: 1 }

test('each takes the losers of one round', () => {
  const events = classificationEvents(MAIN, 16, ['RM', 'rmr09'])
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
  expect(makeRankingEventCode(main, first, new Set(inUse))).toBe(code)
})

/** Plays a main event and its classification events, the better seed always winning. */
function playEveryPlace(places: number, archers: number, options: Partial<FinalsState>) {
  const events = classificationEvents(MAIN, places, [])
  const startsBelow = (code: string) =>
    events.filter((event) => event.EvCodeParent === code).map((event) => event.EvFinalFirstPhase)
  const main = drawnBracketOf(places / 2, archers, { ...options, childPhases: startsBelow(MAIN.EvCode) })

  function play(state: FinalsState, code: string, start: number) {
    for (let phase = start; phase >= 1; phase /= 2) {
      playRound(state, phase)
      const event = events.find((event) => event.EvCodeParent === code && event.EvFinalFirstPhase === phase / 2)
      if (!event) continue
      const places = bracketOf(event.EvFinalFirstPhase, 0, {
        ...options,
        childPhases: startsBelow(event.EvCode),
        rootIndividuals: main.individuals,
        event: { EvCodeParent: code, EvWinnerFinalRank: event.EvWinnerFinalRank },
      })
      const slots = Array.from({ length: 4 * event.EvFinalFirstPhase }, (_, matchNo) => matchNo)
      places.finals = new Map(slots.map((matchNo) => [matchNo, emptyFinalsRow(matchNo)]))
      enterLosers(state, phase, places)
      play(places, event.EvCode, event.EvFinalFirstPhase)
    }
    playRound(state, 0)
  }
  play(main, MAIN.EvCode, places / 2)
  return finalRanks(main)
}

test.each([8, 16, 32])('played to the end, they give each of %i places once, byes included', (places) => {
  for (const locRule of ['', 'FR']) {
    for (const archers of [places, places - 1, places - 3, places / 2 + 1]) {
      const everyPlace = Array.from({ length: archers }, (_, index) => index + 1)
      expect(playEveryPlace(places, archers, { locRule }).sort((a, b) => a - b)).toEqual(everyPlace)
      expect(playEveryPlace(places, archers, { locRule, team: true }).sort((a, b) => a - b)).toEqual(everyPlace)
    }
  }
})

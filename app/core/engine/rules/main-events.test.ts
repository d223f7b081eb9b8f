/*
 * Checks how classification events are counted to their main event, and which of them a change of
 * ranking takes away, on one event of 16 qualified and a team event of the same code.
 */
import { expect, test } from 'vitest'
import { rowOf } from '../../db/rows'
import { Events } from '../../db/schema/events'
import { classificationEvents } from './classification-events'
import { lostWith, mainEventsOf } from './main-events'

const MAIN = rowOf(Events, { EvCode: 'RM', EvProgr: 10, EvNumQualified: 16, EvFinalFirstPhase: 8 })
const TEAM = rowOf(Events, { EvCode: 'RM', EvTeamEvent: 1, EvProgr: 5 })
const BELOW = classificationEvents(MAIN, 16, ['RM']).map((event) => rowOf(Events, event))
/**
 * The team event comes first because its `EvProgr` of 5 sorts before 10, although it is passed
 * last.
 */
const [team, main] = mainEventsOf([...BELOW, MAIN, TEAM], [])

test('counts the classification events to the event whose places they tell apart', () => {
  expect(main).toMatchObject({ event: MAIN, below: BELOW, mode: 'full' })
  expect(team).toMatchObject({ event: TEAM, below: [] })
})

// For 16 qualified, top8 keeps places up to 8, so only the event that starts at 5 stays and those
// from 9 and 13 go.
test.each([
  ['full', 16, []],
  ['top8', 16, ['RMR09', 'RMR13']],
  ['podium', 16, ['RMR05', 'RMR09', 'RMR13']],
  ['full', 8, ['RMR09', 'RMR13']],
])('a ranking %s of %i takes %j away', (mode, qualified, codes) => {
  expect(lostWith(main!, mode, qualified).map(({ EvCode }) => EvCode)).toEqual(codes)
})

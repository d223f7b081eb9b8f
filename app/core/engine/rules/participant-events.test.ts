/*
 * Runs the plan of missing and superfluous individual events on small generated competitions, then
 * turns some of the plans into requests. Each test changes copies of the generated rows, so the
 * shared ones stay as they are for the next.
 */
import { expect, test } from 'vitest'
import { createCompetition } from '../../../../tests/support/competition'
import type { OccupiedEvent } from '../ranking/occupied-events'
import { participantEvents, participantRequests } from './participant-events'

const { Entries, Events, EventClass, Divisions, Classes } = createCompetition({ individualEvents: 2, archers: 4 })
const rules = {
  entries: Entries,
  events: Events,
  event_class: EventClass,
  divisions: Divisions,
  classes: Classes,
  occupied_events: [] as OccupiedEvent[],
}
const [anna, bruno, claire, denis] = Entries as [(typeof Entries)[number], ...typeof Entries]

test('an event is added for each category of archers without one, and one that nobody shoots is removed', () => {
  // Bruno leaves the second event's category, so that event loses its last archer. The class 'u21h
  // ' is counted with 'U21H', which gives the CO event two archers.
  const entries = [
    anna,
    { ...bruno!, EnClass: 'U21H' },
    { ...claire!, EnDivision: 'CO', EnClass: 'U21H' },
    { ...denis!, EnDivision: 'CO', EnClass: 'u21h ' },
    // Without the finals flag, nobody needs an event.
    { ...denis!, EnDivision: 'BB', EnIndFEvent: 0 },
    { ...denis!, EnDivision: '' },
  ]
  // This event has the code but no category linked to it. So the category still lacks an event,
  // whose code becomes CLU21H2, and the event itself is not proposed for removal.
  const taken = { ...Events[0]!, EvCode: 'CLU21H' }
  const plan = participantEvents({ ...rules, entries, events: [...Events, taken] })
  expect(plan).toEqual({
    add: [
      { code: 'CLU21H2', division: 'CL', class: 'U21H', name: 'Arc classique U21 Homme', isPara: 0, archers: 1 },
      { code: 'COU21H', division: 'CO', class: 'U21H', name: 'Arc à poulies U21 Homme', isPara: 0, archers: 2 },
    ],
    remove: [{ code: 'CLS1H', name: 'Arc classique Senior 1 Homme' }],
  })
  // The two given events take the places up to 2, so the new ones follow at 3 and 4.
  expect(participantRequests(plan, Events)).toMatchObject([
    { id: 'CLU21H2', fields: { EvProgr: 3, MarwenDivisions: 'CL', MarwenClasses: 'U21H' } },
    { id: 'COU21H', fields: { EvProgr: 4 } },
    { id: 'CLS1H', action: 'delete' },
  ])
})

test('events that fit the archers stay, as do classification events and those without categories', () => {
  // Nobody shoots S3F, yet the event linked to it stays because it has a parent. FREE stays
  // because no category is linked to it.
  const child = { ...Events[0]!, EvCode: 'A5', EvCodeParent: 'CLS1F' }
  const events = [...Events, child, { ...Events[0]!, EvCode: 'FREE' }]
  const event_class = [...EventClass, { ...EventClass[0]!, EcCode: 'A5', EcClass: 'S3F' }]
  expect(participantEvents({ ...rules, events, event_class })).toEqual({ add: [], remove: [] })
})

// ABCD and EFGHIJ fill all ten characters, so the last one is dropped for the number: ABCDEFGHI2
// is taken, ABCDEFGHI3 is free.
test('a code of full length gives way to its number', () => {
  const entries = [{ ...anna, EnDivision: 'ABCD', EnClass: 'EFGHIJ' }]
  const events = ['ABCDEFGHIJ', 'ABCDEFGHI2'].map((EvCode) => ({ ...Events[0]!, EvCode }))
  expect(participantEvents({ ...rules, entries, events }).add).toMatchObject([{ code: 'ABCDEFGHI3' }])
})

test('an event in which somebody stands in a match or has a place stays, as do all events of teams', () => {
  const { Entries, Events, EventClass } = createCompetition({ archers: 48, individualEvents: 4, teamEvents: 2 })
  // Only archers of S1F remain, which leaves three of the four individual events without any. The
  // codes of team events must not turn up in the result.
  const removed = (occupied_events: OccupiedEvent[]) => {
    const entries = Entries.filter(({ EnClass }) => EnClass === 'S1F').map((entry) => ({
      ...entry,
      EnCountry: entry.EnId,
    }))
    const plan = participantEvents({ ...rules, entries, events: Events, event_class: EventClass, occupied_events })
    return participantRequests(plan, Events).map(({ id }) => id)
  }
  expect(removed([])).toEqual(['CLS1H', 'CLS2F', 'CLS2H'])
  expect(removed([{ code: 'CLS2F', team: 0 }])).toEqual(['CLS1H', 'CLS2H'])
})

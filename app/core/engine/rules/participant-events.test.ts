import { expect, test } from 'vitest'
import { createCompetition } from '../../../../tests/support/competition'
import { participantEvents, participantRequests } from './participant-events'

const { Entries, Events, EventClass, Divisions, Classes } = createCompetition({
  individualEvents: 2,
  teamEvents: 0,
  archers: 4,
})
const rules = { entries: Entries, events: Events, event_class: EventClass, divisions: Divisions, classes: Classes }
const [anna, bruno, claire, denis] = Entries as [(typeof Entries)[number], ...typeof Entries]

test('an event is added for each category of archers without one, and one that nobody shoots is removed', () => {
  const entries = [
    anna,
    { ...bruno!, EnClass: 'U21H' },
    { ...claire!, EnDivision: 'CO', EnClass: 'U21H' },
    { ...denis!, EnDivision: 'CO', EnClass: 'u21h ' },
    // Without the finals flag, nobody needs an event.
    { ...denis!, EnDivision: 'BB', EnIndFEvent: 0 },
    { ...denis!, EnDivision: '' },
  ]
  const taken = { ...Events[0]!, EvCode: 'CLU21H' }
  const plan = participantEvents({ ...rules, entries, events: [...Events, taken] })
  expect(plan).toEqual({
    add: [
      { code: 'CLU21H2', division: 'CL', class: 'U21H', name: 'Arc classique U21 Homme', isPara: 0, archers: 1 },
      { code: 'COU21H', division: 'CO', class: 'U21H', name: 'Arc à poulies U21 Homme', isPara: 0, archers: 2 },
    ],
    remove: [{ code: 'CLS1H', name: 'Arc classique Senior 1 Homme' }],
    removeTeams: [],
  })
  expect(participantRequests(plan, Events)).toMatchObject([
    { id: 'CLU21H2', fields: { EvProgr: 3, MarwenDivisions: 'CL', MarwenClasses: 'U21H' } },
    { id: 'COU21H', fields: { EvProgr: 4 } },
    { id: 'CLS1H', action: 'delete' },
  ])
})

test('events that fit the archers stay, as do classification events and those without categories', () => {
  const child = { ...Events[0]!, EvCode: 'A5', EvCodeParent: 'CLS1F' }
  const events = [...Events, child, { ...Events[0]!, EvCode: 'FREE' }]
  const event_class = [...EventClass, { ...EventClass[0]!, EcCode: 'A5', EcClass: 'S3F' }]
  expect(participantEvents({ ...rules, events, event_class })).toEqual({ add: [], remove: [], removeTeams: [] })
})

test('a code of full length gives way to its number', () => {
  const entries = [{ ...anna, EnDivision: 'ABCD', EnClass: 'EFGHIJ' }]
  const events = ['ABCDEFGHIJ', 'ABCDEFGHI2'].map((EvCode) => ({ ...Events[0]!, EvCode }))
  expect(participantEvents({ ...rules, entries, events }).add).toMatchObject([{ code: 'ABCDEFGHI3' }])
})

test('a team event goes where no club has a team, unless named teams are still to come', () => {
  const { Entries, Events, EventClass } = createCompetition({ archers: 48, individualEvents: 4, teamEvents: 2 })
  const remaining = (entries: typeof Entries, EvTeamCreationMode = 0) =>
    participantEvents({
      ...{ ...rules, entries, event_class: EventClass },
      events: Events.map((event) => ({ ...event, EvTeamCreationMode })),
    }).removeTeams.length
  const everyClubAlone = Entries.map((entry) => ({ ...entry, EnCountry: entry.EnId }))
  expect([remaining(Entries), remaining(everyClubAlone), remaining(everyClubAlone, 3)]).toEqual([0, 2, 0])
})

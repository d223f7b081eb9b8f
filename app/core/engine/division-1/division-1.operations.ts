/*
 * Declares how the set-up of the first division is read and changed over HTTP, each key being a
 * method of the division's store. All four changes ask for the same right and name the same locks,
 * while reading names none. Each also takes a `was`, the values the sender had before, in the
 * shape that the linked changes of the division read from the store.
 */
import { LOCK_BITS } from '../locks/lock-bits'
import { get, operationsOf, put } from '../operations/declare'
import { type Field, positive, record, text, was, whole } from '../operations/fields'
import type { D1Day, D1Settings, Division1Store, PlacedClubs } from './division-1.store'

const right = 'marwen.tournaments'
const refusal = 'Invalid tournament id'
const locks = LOCK_BITS.tournamentData

const club: Field<string> = {
  schema: { type: 'string', description: 'The code of the club; an empty one frees the place' },
  required: true,
  // Null and undefined read as an empty code, the one that frees a place, and a number as its
  // digits.
  read: (given) => String(given ?? ''),
}

const clubs: Field<string | string[]> = {
  schema: {
    oneOf: [{ type: 'string' }, { type: 'array', items: { type: 'string' } }],
    description: 'The codes of the clubs in the order of their places, as a list or a pasted text',
  },
  required: true,
  // Entries of a list become strings one by one, so 12 turns into '12'. A pasted text is passed on
  // whole, not split here, so the store's method has to cope with both forms.
  read: (given) => (Array.isArray(given) ? given.map(String) : String(given ?? '')),
}

/** The set-up of the French first division. */
export const division1Operations = operationsOf<Division1Store>()({
  config: get('/tournaments/#tournamentId/ffta/d1', {
    summary: 'Read the clubs, days and points of a competition of the French first division',
    refusal,
    right,
  }),

  assignTeam: put('/tournaments/#tournamentId/ffta/d1/team', {
    summary: 'Put a club at a place, or free the place',
    refusal,
    right,
    locks,
    keys: ['event', 'pos'],
    takes: {
      event: text('Unknown event or place'),
      pos: positive('Unknown event or place'),
      club,
      was: was<{ club: string }>(),
    },
  }),

  assignTeams: put('/tournaments/#tournamentId/ffta/d1/teams', {
    summary: 'Fill the places of an event in order',
    refusal,
    right,
    locks,
    keys: ['event'],
    takes: {
      event: text('Unknown event or place'),
      clubs,
      was: was<{ places: PlacedClubs }>('Each club’s code by its place'),
    },
  }),

  saveDay: put('/tournaments/#tournamentId/ffta/d1/day', {
    summary: 'Keep a day; with a date and a start, its rounds get their times',
    description: 'What is not given stays.',
    refusal,
    right,
    locks,
    keys: ['day'],
    takes: {
      day: positive('Day 1, 2 or 3'),
      date: text({ format: 'date' }),
      time: text({ example: '09:30' }),
      place: text(),
      was: was<Omit<D1Day, 'day'>>(),
    },
  }),

  saveSettings: put('/tournaments/#tournamentId/ffta/d1/settings', {
    summary: 'Set the length of a match, and the points by final place',
    refusal,
    right,
    locks,
    takes: {
      matchLength: whole({ description: 'Minutes' }),
      bonus: {
        ...record<Record<number, Record<number, number>>>({
          description: 'The points by the number of clubs and by place; what is not given stays',
        }),
        // Stands after the spread because it replaces the `read` that `record` brings along. Null
        // and other falsy values count as not given, so the stored points stay; an empty object is
        // passed on.
        read: (given: unknown) => (given ? (given as Record<number, Record<number, number>>) : undefined),
      },
      was: was<D1Settings>(),
    },
  }),
})

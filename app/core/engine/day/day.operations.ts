import { get, operationsOf } from '../operations/declare'
import { flag } from '../operations/fields'
import type { DayStore } from './day.store'

/** The competition day, for all that shows or prints it. */
export const dayOperations = operationsOf<DayStore>()({
  readDay: get('/tournaments/#tournamentId/day', {
    summary: 'Read a competition as the announcer and the hall show it: archers, sessions, brackets and schedule',
    description: 'Birth dates are left out.',
    right: 'marwen.results',
    takes: {
      anonymous: flag({ description: 'Replaces name and licence of who opposes the publication of results' }),
      document: flag({
        description:
          'Ranks first whatever waits for its draw, and adds the archers of each team, as documents show them',
      }),
    },
    shared: true,
  }),
})

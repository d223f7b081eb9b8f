/*
 * Declares two read operations on a competition's day, one for screens and one for documents,
 * whose names match the methods of `DayStore`. Both ask for the same right.
 */
import { get, operationsOf } from '../operations/declare'
import { flag } from '../operations/fields'
import type { DayStore } from './day.store'

/**
 * Both operations share it, and the key is the one that `DayOptions` reads: without it, names and
 * licences stay.
 */
const takes = {
  anonymous: flag({ description: 'Replaces name and licence of who opposes the publication of results' }),
}

/** The competition day, for all that shows or prints it. */
export const dayOperations = operationsOf<DayStore>()({
  readDay: get('/tournaments/#tournamentId/day', {
    summary: 'Read a competition as the announcer and the hall show it: archers, sessions, brackets and schedule',
    description: 'Birth dates are left out.',
    right: 'marwen.tournaments',
    takes,
    shared: true,
  }),

  readPrinted: get('/tournaments/#tournamentId/day/printed', {
    summary: 'Read a competition as documents are made of it: its bundle, and all brackets',
    description: 'Whatever waits for its draw is ranked first.',
    right: 'marwen.tournaments',
    takes,
    shared: true,
  }),
})

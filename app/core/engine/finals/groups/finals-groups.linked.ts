/*
 * Tells for three changes of finals groups what has to be known besides their input: the draw
 * becomes a call that carries its own order, while a deletion and a shoot-off get the state that
 * they found. These are read from the database, so `was` has to run before its change.
 */
import { callOf } from '../../linked/journal'
import type { LinkedChanges } from '../../linked/linked-changes'
import { countShotWithin } from '../../rules/event-edits'
import { drawnOrder } from '../brackets.linked'
import { readOrder } from '../tie-order'
import { findGroup, isOfTeams, readRules } from './group-rules'

export const finalsGroupChanges = {
  generateGroup: {
    async instead(db, tournamentId, code, { teamEvent, shotMatches } = {}) {
      const isTeam = isOfTeams(findGroup(await readRules(db, tournamentId), code, { teamEvent }))
      const order = await drawnOrder(db, tournamentId, code, isTeam)
      const draw = { order, isWhole: true, shotMatches, archers: false }
      return callOf(isTeam ? 'teamBrackets' : 'brackets', 'shootOff', tournamentId, code, draw)
    },
  },
  deleteGroup: {
    async was(db, tournamentId, code, sent) {
      const group = findGroup(await readRules(db, tournamentId), code, sent ?? {})
      return { shotMatches: await countShotWithin(db, tournamentId, group.EvCode, isOfTeams(group)) }
    },
  },
  setIndividualShootOff: {
    async was(db, tournamentId, code, { decisions = [] }) {
      const order = await readOrder(db, tournamentId, code)
      // An archer without an order gets 0: a decision for archer 7 alone gives `{ 7: 0 }`, which
      // tells that none was given before.
      return { shootOff: Object.fromEntries(decisions.map(({ indId = 0 }) => [indId, order.get(indId) ?? 0])) }
    },
  },
} satisfies LinkedChanges<'finals'>

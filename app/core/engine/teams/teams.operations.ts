/*
 * Declares the requests that lead to the teams store: path, right, locks and the fields each one
 * takes. The fields are checked here for their form only; whether a code is free or an archer
 * admitted is decided in the store, against rows read at the time of writing. Each write also
 * carries `was`, the state its sender knew, and `takenBack`, which the store hands on to the
 * recomputing of ranks. The lock bits are the same as those the store asserts within its write, so
 * a change to one belongs in both.
 */
import { LOCK_BITS } from '../locks/lock-bits'
import { get, operationsOf, post, put } from '../operations/declare'
import { ids, positive, text, was, whole } from '../operations/fields'
import { TAKEN_BACK } from '../operations/known-brackets'
import type { TeamProposal } from './team-checks'
import { TEAM_MODES } from './team-modes'
import type { ComposedTeam, TeamsStore } from './teams.store'

/**
 * One right covers reading and writing alike.
 */
const right = 'marwen.registrations'
const refusal = 'Invalid tournament id'

/** The teams of team events: who is in which, and how they come about. */
export const teamOperations = operationsOf<TeamsStore>()({
  load: get('/tournaments/#tournamentId/teams', {
    summary: 'Read what the teams of a competition come from',
    refusal,
    right,
  }),

  saveTeam: post('/tournaments/#tournamentId/teams', {
    summary: 'Compose a named team, or change one',
    refusal,
    right,
    locks: LOCK_BITS.participant,
    takes: {
      event: text('Team event not found', { description: 'The code of the team event' }),
      teamId: positive({ description: 'Left out for a new team' }),
      name: text('Give the team a name'),
      code: text('Team code: 1 to 10 letters, digits or dashes'),
      members: ids('Choose the archers of the team', { description: 'The ids of the archers’ entries' }),
      was: was<TeamProposal>(),
      takenBack: TAKEN_BACK,
    },
  }),

  deleteTeam: post('/tournaments/#tournamentId/teams/delete', {
    summary: 'Delete a named team, whose archers go back to their clubs',
    refusal,
    right,
    locks: LOCK_BITS.participant,
    keys: ['teamId'],
    takes: { teamId: positive('Team not found'), was: was<ComposedTeam>(), takenBack: TAKEN_BACK },
  }),

  setMode: put('/tournaments/#tournamentId/teams/mode', {
    summary: 'Choose how the teams of an event come about',
    refusal,
    right,
    locks: LOCK_BITS.tournamentData,
    takes: {
      event: text('Team event not found'),
      mode: whole('Unknown team mode', { enum: TEAM_MODES }),
      was: was<{ mode: number }>(),
      takenBack: TAKEN_BACK,
    },
  }),
})

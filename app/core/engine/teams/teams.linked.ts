/*
 * Derives a deletion's `was` from the stored rows, in the shape `composedTeam` gives.
 */
import type { LinkedChanges } from '../linked/linked-changes'
import { composedTeam, readTeams } from './teams.store'

export const teamChanges = {
  deleteTeam: {
    was: async (db, tournamentId, { teamId }) => composedTeam(await readTeams(db, tournamentId), teamId),
  },
} satisfies LinkedChanges<'teams'>

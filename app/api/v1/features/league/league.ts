/*
 * Builds the league store for one request and gives it two functions that decide by the caller's
 * rights.
 */
import { ACL_READ_WRITE } from '../../../../core/engine/access/access-rules'
import { createLeagueStore } from '../../../../core/engine/league/league.store'
import { createTournamentStore } from '../../../../core/engine/tournaments/tournament.store'
import { isAllowed, openOnes } from '../../access/caller'
import type { Answering } from '../../lib/domains'

/** A league reads several competitions: only those that who asks may open. */
export const answerLeague: Answering<'league'> = (request) =>
  createLeagueStore(request.db, {
    listOpen: async () => openOnes(request, await createTournamentStore(request.db).listTournaments()),
    // Asked for each competition by its id: reading a league's competitions gives no right to
    // change them.
    mayChange: (tournamentId) => isAllowed(request, { module: 'marwen.settings', level: ACL_READ_WRITE, tournamentId }),
  })

import { createLocksStore } from '../../../../core/engine/locks.store'
import { createTournamentStore } from '../../../../core/engine/tournament.store'
import { openOnes } from '../../access/caller'
import { get, put } from '../../lib/routes'

export const tournaments = [
  get('/tournaments', async (request) => openOnes(request, await createTournamentStore(request.db).listTournaments())),
  get('/tournaments/#id', ({ db }, { id }) => createTournamentStore(db).getTournamentById(id)),
  get('/tournaments/#id/bundle', ({ db }, { id }) => createTournamentStore(db).getTournamentBundle(id)),
  get('/tournaments/#id/rule-tables', ({ db }, { id }) => createTournamentStore(db).getRuleTables(id)),

  get('/tournaments/#id/locks', ({ db }, { id }) => createLocksStore(db).getLocks(id)),
  put('/tournaments/#id/locks', ({ db, body: { phase, locked } }, { id }) =>
    createLocksStore(db).setLock(id, Number(phase ?? -1), Boolean(locked) && locked !== '0'),
  ),
]

import { createTournament } from '../../../../core/engine/tournaments/creation'
import { createTournamentStore } from '../../../../core/engine/tournaments/tournament.store'
import { badRequest } from '../../../../core/errors'
import { notNegative } from '../../../../core/numbers'
import { openOnes } from '../../access/caller'
import { textOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { del, get, patch, post, put } from '../../lib/routes'
import { changeWithRights, deleteWithRights } from '../roles/competition-rights'
import { createFromRulePack } from './creation'
import { currentTournament, markCurrent } from './current-tournament'

const store = ({ db }: ApiRequest) => createTournamentStore(db)

const details = (request: ApiRequest, { id }: { id: number }) => store(request).getTournamentById(id)
const update = ({ db, body }: ApiRequest, { id }: { id: number }) =>
  changeWithRights(db, id, (db) => createTournamentStore(db).updateTournament(id, body))

async function bundle(request: ApiRequest, { tournamentId }: { tournamentId: number }) {
  request.log.debug('tournaments', 'bundle.start', { tournamentId })
  const rows = await store(request).getTournamentBundle(tournamentId)
  request.log.debug('tournaments', 'bundle.result', { sessions: rows.sessions, distanceInfo: rows.distance_info })
  return rows
}

const isOn = (value: unknown) => Boolean(value) && value !== '0'

export const tournaments = [
  get('/tournaments', async (request) => openOnes(request, await store(request).listTournaments())),
  get('/tournaments/check-code', (request) => {
    const { code = '' } = request.query
    if (!code.trim()) throw badRequest('Missing code')
    return store(request).checkCode(code)
  }),
  get('/tournaments/current', currentTournament),
  post('/tournaments/current', markCurrent),

  post('/tournaments', async (request) =>
    store(request).getTournamentById(await createTournament(request.db, request.body)),
  ),
  post('/tournaments/create-from-rule-pack', createFromRulePack),

  get('/tournaments/#id', details),
  get('/tournaments/#id/config', details),
  put('/tournaments/#id', update),
  patch('/tournaments/#id', update),
  // Peers may ask for it; there is nothing to prepare.
  post('/tournaments/#id/seed', () => ({ ok: true })),
  del('/tournaments/#id', ({ db, body }, { id }) =>
    deleteWithRights(db, id, (db) => createTournamentStore(db).deleteTournament(id, textOf(body.code))),
  ),

  get('/tournaments/#tournamentId/bundle', bundle),
  get('/tournaments/#tournamentId/rules', bundle),
  get('/tournaments/#tournamentId/rule-tables', (request, { tournamentId }) =>
    store(request).getRuleTables(tournamentId),
  ),

  get('/tournaments/#tournamentId/locks', (request, { tournamentId }) => store(request).getLocks(tournamentId)),
  put('/tournaments/#tournamentId/locks', (request, { tournamentId }) => {
    const { phase, locked } = request.body
    return store(request).setLock(tournamentId, notNegative(phase) ?? -1, isOn(locked))
  }),

  get('/tournaments/#tournamentId/judges', (request, { tournamentId }) => store(request).getJudges(tournamentId)),
]

/*
 * Reads and changes the shooting sessions of a competition through a sessions store made for each
 * request from its db. The handlers turn the body into plain values and refuse incomplete ones
 * with a 400 before the store is called. Reading and replacing also log the sessions at debug
 * level.
 */
import { createSessionsStore } from '../../../../core/engine/sessions/sessions.store'
import { badRequest } from '../../../../core/errors'
import { positive } from '../../../../core/numbers'
import { textOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { get, patch, put } from '../../lib/routes'

const store = ({ db }: ApiRequest) => createSessionsStore(db)

/** The shooting sessions of a competition. */
export const sessions = [
  get('/sessions/tournament/#tournamentId', async (request, { tournamentId }) => {
    const sessions = await store(request).listSessions(tournamentId)
    request.log.debug('sessions', 'list.result', { tournamentId, sessions })
    return sessions
  }),
  put('/sessions/tournament/#tournamentId', async (request, { tournamentId }) => {
    // Anything but a list counts as an empty one, which the store refuses, so a malformed body
    // cannot wipe the sessions.
    const wanted = Array.isArray(request.body.sessions) ? request.body.sessions : []
    request.log.debug('sessions', 'replace.request', { tournamentId, sessions: wanted })
    const sessions = await store(request).replaceTournamentSessions(tournamentId, wanted)
    request.log.debug('sessions', 'replace.response', { tournamentId, sessions })
    return sessions
  }),

  patch('/sessions/tournament/#tournamentId/order/#sessionOrder/layout', (request, { tournamentId, sessionOrder }) => {
    const { body } = request
    const targetsCount = positive(body.targetsCount)
    const archersPerTarget = positive(body.archersPerTarget)
    const firstTarget = positive(body.firstTarget)
    if (!sessionOrder) throw badRequest('Invalid session order')
    // The first target is not required here and is passed on as positive returned it.
    if (!targetsCount || !archersPerTarget) throw badRequest('Missing layout values')
    return store(request).saveSessionLayout({
      tournamentId,
      sessionOrder,
      targetsCount,
      archersPerTarget,
      firstTarget,
    })
  }),

  patch('/sessions/tournament/#tournament/order/#sessionOrder/fop', (request, { tournament, sessionOrder }) => {
    const diTargets = textOf(request.body.diTargets).trim()
    // A blank mode becomes undefined, the same as one that was not sent.
    const mode = textOf(request.body.mode).trim() || undefined
    // A tournamentId of 0 is refused under its own message, but this path calls the parameter
    // tournament, so the check has to be made here.
    if (!tournament || !sessionOrder) throw badRequest('Invalid session identifiers')
    if (!diTargets) throw badRequest('Missing DiTargets')
    return store(request).saveSessionFop({ tournamentId: tournament, sessionOrder, diTargets, mode })
  }),
]

/*
 * Asks the API for competitions and for what hangs on them, such as locks, judges and rule tables.
 * The id goes into the path and changes go into the body. No state is kept, so each call is a new
 * request.
 */
import type { TournamentDetails, TournamentStore } from '../../engine/tournaments/tournament.store'
import type { ApiClient } from '../../http/api-client'
import { dataOf } from '../../http/http-client'

export const createTournamentApiRepository = ({ apiClient }: { apiClient: ApiClient }): TournamentStore => ({
  listTournaments: () => dataOf(apiClient.get('/tournaments')),
  // URLSearchParams escapes the code: 'A&B' is sent as A%26B and does not start a second
  // parameter.
  checkCode: (code) => dataOf(apiClient.get(`/tournaments/check-code?${new URLSearchParams({ code })}`)),

  async getTournamentById(id) {
    // The API answers an empty list in place of a competition that does not exist.
    const tournament = await dataOf(apiClient.get<TournamentDetails | []>(`/tournaments/${id}`))
    // An empty list has no ToId and becomes undefined, so callers have one test for a missing
    // competition.
    return 'ToId' in tournament ? tournament : undefined
  },
  getTournamentBundle: (id) => dataOf(apiClient.get(`/tournaments/${id}/bundle`)),
  getRuleTables: (id) => dataOf(apiClient.get(`/tournaments/${id}/rule-tables`)),
  createFromRulePack: (fields) => dataOf(apiClient.post('/tournaments/create-from-rule-pack', fields)),
  updateTournament: (id, fields) => dataOf(apiClient.put(`/tournaments/${id}`, fields)),
  // The code goes along in a body only if one was given.
  deleteTournament: (id, code) => dataOf(apiClient.delete(`/tournaments/${id}`, code && { code })),

  getLocks: (id) => dataOf(apiClient.get(`/tournaments/${id}/locks`)),
  setLock: (id, phase, locked) => dataOf(apiClient.put(`/tournaments/${id}/locks`, { phase, locked })),

  getJudges: (id) => dataOf(apiClient.get(`/tournaments/${id}/judges`)),
})

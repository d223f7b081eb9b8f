import type { TournamentDetails } from '../../engine/tournament.store'
import type { ApiClient } from '../../http/api-client'
import { dataOf } from '../../http/http-client'
import type { TournamentRepository } from '../contracts'

export const createTournamentApiRepository = ({ apiClient }: { apiClient: ApiClient }): TournamentRepository => ({
  listTournaments: () => dataOf(apiClient.get('/tournaments')),

  async getTournamentById(id) {
    // The API answers an empty list in place of a competition that does not exist.
    const tournament = await dataOf(apiClient.get<TournamentDetails | []>(`/tournaments/${id}`))
    return 'ToId' in tournament ? tournament : undefined
  },
  getTournamentBundle: (id) => dataOf(apiClient.get(`/tournaments/${id}/bundle`)),
  getRuleTables: (id) => dataOf(apiClient.get(`/tournaments/${id}/rule-tables`)),

  getLocks: (id) => dataOf(apiClient.get(`/tournaments/${id}/locks`)),
  setLock: (id, phase, locked) => dataOf(apiClient.put(`/tournaments/${id}/locks`, { phase, locked })),
})

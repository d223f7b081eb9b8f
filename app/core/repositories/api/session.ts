import type { ApiClient } from '../../http/api-client'
import { dataOf } from '../../http/http-client'
import type { SessionRepository } from '../contracts'

const STORAGE_KEY = 'marwen-shell-session'

export const createSessionApiRepository = ({ apiClient }: { apiClient: ApiClient }): SessionRepository => ({
  // On the web each browser keeps its own selection.
  getSessionState: async () => JSON.parse(localStorage.getItem(STORAGE_KEY) || '{}'),
  async setSessionState(next) {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(next))
    return next
  },

  replaceTournamentSessions: (tournamentId, sessions) =>
    dataOf(apiClient.put(`/sessions/tournament/${tournamentId}`, { sessions })),
  saveSessionLayout: ({ tournamentId, sessionOrder, ...layout }) =>
    dataOf(apiClient.patch(`/sessions/tournament/${tournamentId}/order/${sessionOrder}/layout`, layout)),
  saveSessionFop: ({ tournamentId, sessionOrder, ...plan }) =>
    dataOf(apiClient.patch(`/sessions/tournament/${tournamentId}/order/${sessionOrder}/fop`, plan)),
})

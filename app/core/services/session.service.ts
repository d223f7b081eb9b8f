import type { SessionRepository, ShellSessionState } from '../repositories/contracts'
import type { AppStateService } from './app-state.service'

/** The id of the selected competition, or 0. */
export const selectedTournamentOf = ({ selectedTournamentId, TourId }: ShellSessionState): number =>
  Number(selectedTournamentId || TourId) || 0

/** The competition and the shooting session that the page works on. */
export function createSessionService({
  repository,
  appStateService,
}: {
  repository: SessionRepository
  appStateService: AppStateService
}) {
  let state: ShellSessionState = {}
  return {
    /** Reads the stored selection, which another window may have changed. */
    async load() {
      state = await repository.getSessionState()
      return state
    },
    getState: () => ({ ...state, runtime: appStateService.getState().runtime }),
    async save(next: ShellSessionState) {
      state = await repository.setSessionState(next)
      return state
    },

    listSessions: repository.listSessions,
    replaceTournamentSessions: repository.replaceTournamentSessions,
    saveSessionLayout: repository.saveSessionLayout,
    saveSessionFop: repository.saveSessionFop,
  }
}
export type SessionService = ReturnType<typeof createSessionService>

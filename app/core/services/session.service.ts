import { onPageEvent } from '../page-events'
import { parseRecord } from '../records'
import type { SessionRepository, ShellSessionState } from '../repositories/contracts'
import type { AppStateService } from './app-state.service'

/** The id of the selected competition, or 0. */
export const selectedTournamentOf = ({ selectedTournamentId, TourId }: ShellSessionState): number =>
  Number(selectedTournamentId || TourId) || 0

const OWN_SELECTION = 'marwen-shell-session'

/** Has the page work on what is selected in the database: the id that it knew may be another competition's by now. */
export const forgetSelection = () => sessionStorage.removeItem(OWN_SELECTION)

/**
 * The competition and the shooting session that the page works on. It stays there, also through a reload, whatever other
 * tabs open: a new one begins with what was selected last.
 */
export function createSessionService({
  repository,
  appStateService,
}: {
  repository: SessionRepository
  appStateService: AppStateService
}) {
  let state: ShellSessionState = {}

  onPageEvent('marwen:database-replaced', forgetSelection)

  function keep(next: ShellSessionState) {
    sessionStorage.setItem(OWN_SELECTION, JSON.stringify(next))
    state = next
    return state
  }

  return {
    async load() {
      const own: ShellSessionState = parseRecord(sessionStorage.getItem(OWN_SELECTION) ?? '')
      return keep(selectedTournamentOf(own) ? own : await repository.getSessionState())
    },
    getState: () => ({ ...state, runtime: appStateService.getState().runtime }),
    save: async (next: ShellSessionState) => keep(await repository.setSessionState(next)),

    listSessions: repository.listSessions,
    replaceTournamentSessions: repository.replaceTournamentSessions,
    saveSessionLayout: repository.saveSessionLayout,
    saveSessionFop: repository.saveSessionFop,
  }
}
export type SessionService = ReturnType<typeof createSessionService>

import { onPageEvent } from '../page-events'
import { parseRecord } from '../records'
import type { SessionRepository, ShellSessionState } from '../repositories/contracts'
import type { AppStateService } from './app-state.service'

/** The id of the selected competition, or 0. */
export const selectedTournamentOf = ({ selectedTournamentId, TourId }: ShellSessionState): number =>
  Number(selectedTournamentId || TourId) || 0

const OWN_SELECTION = 'marwen-shell-session'

const ownSelection = (): ShellSessionState => parseRecord(sessionStorage.getItem(OWN_SELECTION) ?? '')

/**
 * The competition and the shooting session that the page works on. It stays there, also through a reload, whatever other
 * tabs open. A new one begins in that of the tab in front, whose link may have opened it.
 */
export function createSessionService({
  repository,
  appStateService,
}: {
  repository: SessionRepository
  appStateService: AppStateService
}) {
  let state: ShellSessionState = {}

  // The id that this page knew may be another competition's by now.
  onPageEvent('marwen:database-replaced', () => sessionStorage.removeItem(OWN_SELECTION))

  function keep(next: ShellSessionState) {
    sessionStorage.setItem(OWN_SELECTION, JSON.stringify(next))
    state = next
    return state
  }

  async function leaveToNewTabs() {
    const last = await repository.getSessionState()
    const own = ownSelection()
    const isOther = selectedTournamentOf(own) && selectedTournamentOf(own) !== selectedTournamentOf(last)
    if (isOther && document.hasFocus()) await repository.setSessionState(own)
  }
  const comeInFront = () => leaveToNewTabs().catch(() => {})
  window.addEventListener('focus', comeInFront)

  return {
    async load() {
      const own = ownSelection()
      keep(selectedTournamentOf(own) ? own : await repository.getSessionState())
      comeInFront()
      return state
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

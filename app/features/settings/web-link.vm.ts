import { isCoded } from '../../core/errors'
import { failureText } from '../../core/i18n/failures'
import { sendPageEvent } from '../../core/page-events'
import type { LinkDetails, LinkStatus, PulledTournament, RemoteTournaments } from '../../core/platform/desktop-api'
import { recordOf } from '../../core/records'
import { dataOf } from '../../core/repositories/linked/remote-answer'
import { selectedTournamentOf } from '../../core/services/session.service'
import { startAnew } from '../../core/start-anew'
import type { ServiceLocator } from '../../core/ui/services'

type Busy = '' | 'unlink' | `pull ${string}` | `push ${number}`

/** The computer's link to a web edition, with the competitions on both sides. */
export async function createWebLinkViewModel(locator: ServiceLocator) {
  const remote = locator.get('platform').remote!
  const i18n = locator.get('i18n')
  const sessionService = locator.get('sessionService')
  const state = {
    status: { linked: false } as LinkStatus,
    /** Nothing while they are read, or where they cannot be. */
    tournaments: undefined as RemoteTournaments | undefined,
    problem: '',
    busy: '' as Busy,
    method: 'password' as 'password' | 'marwen',
  }

  async function readTournaments() {
    if (!state.status.linked) return
    try {
      state.tournaments = await dataOf(remote.tournaments())
      state.problem = ''
    } catch (error) {
      state.problem = isCoded(error, 'OFFLINE')
        ? i18n.t('settings.remote.offline', 'No connection to the Marwen web: try again once online.')
        : failureText(error, i18n)
    }
  }

  /** Who works here, and with which rights, follows the link. */
  async function changeLink(change: () => Promise<LinkStatus>) {
    state.status = await change()
    state.tournaments = undefined
    sendPageEvent('marwen:remote-sync-changed')
    await locator.get('authService').refresh()
    sendPageEvent('marwen:auth-changed', locator.get('authService').getState())
  }

  /** Pages know competitions by ids that may be others now. */
  async function take(asked: Promise<PulledTournament | null>) {
    const pulled = await asked
    // Who has just got his first competition goes on in it.
    if (pulled && !selectedTournamentOf(await sessionService.load())) {
      await sessionService.save({ selectedTournamentId: pulled.toId, selectedTournamentCode: pulled.code })
    }
    if (pulled?.isMoved) startAnew()
    sendPageEvent('marwen:remote-sync-changed')
    sendPageEvent('marwen:shell-meta-changed')
    await readTournaments()
  }

  state.status = await dataOf(remote.status())
  return {
    i18n,
    toastService: locator.get('toastService'),
    /** Empty where nobody knows an account server: then there are no Marwen accounts either. */
    authBaseUrl: locator.get('configService').getEnvironmentConfig().authBaseUrl,
    state,
    readTournaments,
    link: (details: LinkDetails) =>
      changeLink(() =>
        dataOf(remote.link(details)).catch((error) => {
          if (!isCoded(error, 'NO_WEB_THERE')) throw error
          const { address } = recordOf(error)
          throw new Error(i18n.t('settings.remote.link.nobody', { address }, 'No Marwen web answers at {address}.'))
        }),
      ),
    unlink: () => changeLink(() => dataOf(remote.unlink())),
    pull: (code: string) => take(dataOf(remote.pull(code, { complete: true }))),
    push: (tournamentId: number) => take(dataOf(remote.push(tournamentId))),
  }
}
export type WebLinkViewModel = Awaited<ReturnType<typeof createWebLinkViewModel>>

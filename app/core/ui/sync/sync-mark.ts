import './sync.css'
import type { I18n } from '../../i18n/i18n'
import type { SyncCoordinator } from '../../repositories/linked/sync-coordinator'
import { on, redraw } from '../dom'
import { html } from '../html'
import type { ToastService } from '../toast/toast.service'
import { describeSync, isShown } from './sync-state'

export interface SyncServices {
  syncCoordinator: SyncCoordinator
  i18n: I18n
  toastService: ToastService
}

/**
 * Says in the header whether the web answers and what waits for it, and opens all that can be done about it. Answers how
 * to draw it anew, since another competition may be selected.
 */
export function mountSyncMark(place: HTMLElement, services: SyncServices) {
  const { syncCoordinator, i18n } = services

  function draw() {
    const status = syncCoordinator.status()
    const { tone, label } = describeSync(status, i18n.t)
    redraw(
      place,
      html`${
        isShown(status) &&
        html`
          <button class="sync-mark mw-btn mw-btn--ghost is-${tone}" type="button" title="${label}" aria-haspopup="dialog">
            <span class="sync-mark__dot" aria-hidden="true"></span><span class="sync-mark__words">${label}</span>
          </button>`
      }`,
    )
  }

  on(place, 'click', 'button', async () => {
    const { openSyncDialog } = await i18n.withTexts(import('./sync-dialog'))
    openSyncDialog(services)
  })
  syncCoordinator.subscribe(draw)
  draw()
  return draw
}

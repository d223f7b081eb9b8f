/*
 * Opens a panel that lists each session and distance with a checkbox for its lock, and buttons
 * that lock or unlock them all. The list comes from listLocks through openPanel, which reads it
 * again after a change that succeeds, so the boxes and pills are drawn from the service's answer
 * and not from the click.
 */
import { on } from '../../core/ui/dom'
import { html } from '../../core/ui/html'
import type { DevicesViewModel } from './devices.vm'
import { openPanel } from './panel'

/** Which distances take no scores from devices. */
export async function openLocks(vm: DevicesViewModel) {
  const { i18n, service, tournamentId } = vm
  const { t } = i18n
  const own = { tournamentId }
  const panel = await openPanel(vm, {
    title: t('devices.locks.title', 'Session locks'),
    read: () => service.listLocks(own),
    content: (locks) => html`
      <p class="mw-muted">${t('devices.locks.lead', 'A locked departure/distance rejects any further score submission from a device, independent of target assignment.')}</p>
      ${!locks.length && html`<p>${t('devices.locks.emptyBody', 'Locks appear here once distances are configured for this tournament.')}</p>`}
      ${
        locks.length > 0 &&
        html`
          <div class="mw-row">
            <button class="mw-btn mw-btn--secondary" type="button" data-all="false">${t('devices.locks.unlockAll', 'Unlock all')}</button>
            <button class="mw-btn mw-btn--secondary" type="button" data-all="true">${t('devices.locks.lockAll', 'Lock all')}</button>
          </div>`
      }
      <ul class="mw-list devices-locks">
        ${locks.map(
          ({ session, distance, key, locked }) => html`
            <li class="mw-list__item" data-key="${key}">
              <label class="mw-check"><input type="checkbox" name="lock" value="${key}" ${locked && html`checked`}>${t('devices.locks.rowLabel', { session, distance }, 'Session {session} - Distance {distance}')}</label>
              ${locked && html`<span class="mw-pill mw-pill--danger">${t('devices.locks.locked', 'Locked')}</span>`}
            </li>`,
        )}
      </ul>`,
  })
  if (!panel) return
  // Only the key is sent, not whether the box is now checked: the service is asked to toggle, and
  // the reread list tells the outcome.
  on(panel.element, 'change', '[name=lock]', ({ value }) => panel.run(() => service.toggleLock({ ...own, key: value })))
  on(panel.element, 'click', '[data-all]', ({ dataset }) => {
    // Data attributes are strings, and the text "false" would count as true in a condition, hence
    // the comparison. The resulting boolean picks both the request and its message.
    const locked = dataset.all === 'true'
    panel.run(
      () => service.setAllLocks({ ...own, locked }),
      locked
        ? t('devices.feedback.allLocked', 'All sessions locked.')
        : t('devices.feedback.allUnlocked', 'All sessions unlocked.'),
    )
  })
}

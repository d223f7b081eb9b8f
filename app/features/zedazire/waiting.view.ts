/*
 * Shows a loading line while something is being read, and a notice with a retry button once nobody
 * has answered.
 */
import offlineIcon from 'lucide-static/icons/wifi-off.svg?raw'
import { emptyState } from '../../core/ui/empty-state'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import type { ZedazireViewModel } from './zedazire.vm'

/** Stands in the place of what is being read, or could not be. */
export function renderWaiting(vm: ZedazireViewModel): Html {
  const { t } = vm.i18n
  if (!vm.isUnanswered()) {
    return html`<p class="mw-waiting" role="status">${t('zedazire.state.loading', 'Loading')}</p>`
  }
  // The button's data-role is the one that bindMore listens for on the panel, so a press loads
  // again. Under another role it would do nothing there.
  return emptyState({
    icon: icon(offlineIcon),
    isAlert: true,
    title: t('zedazire.offline.title', 'No network'),
    text: t(
      'zedazire.offline.text',
      'What you have typed is kept and goes out by itself. A scanned code waits under “Recent scans”.',
    ),
    action: html`<button class="mw-btn mw-btn--primary" type="button" data-role="refresh">${t('common.retry', 'Retry')}</button>`,
  })
}

import offlineIcon from 'lucide-static/icons/wifi-off.svg?raw'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import type { ZedazireViewModel } from './zedazire.vm'

/** Stands in the place of what is being read, or could not be. */
export function renderWaiting(vm: ZedazireViewModel): Html {
  const { t } = vm.i18n
  if (!vm.isUnanswered()) {
    return html`<p class="mw-waiting" role="status">${t('zedazire.state.loading', 'Loading')}</p>`
  }
  return html`
    <section class="mw-empty" role="alert">
      ${icon(offlineIcon)}
      <h2 class="mw-empty__title">${t('zedazire.offline.title', 'No network')}</h2>
      <p class="mw-empty__text">${t('zedazire.offline.text', 'What you have typed is kept and goes out by itself. A scanned code waits under “Recent scans”.')}</p>
      <button class="mw-btn mw-btn--primary" type="button" data-role="refresh">${t('common.retry', 'Retry')}</button>
    </section>`
}

/*
 * Builds the console's organiser message and its secondary actions, and binds the clicks of the
 * latter. The render functions turn the view model into markup and change nothing. One function
 * makes the address for the QR code, the printed line and the copy button, so the three agree. The
 * listeners sit on the panel and go by data-role, so they outlast each redraw of what is inside
 * it.
 */
import { copyText } from '../../core/ui/copy-text'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { isReachable } from '../../core/ui/people/phone-codes'
import { createQrSvg } from '../../core/ui/qr'
import { renderWaiting } from './waiting.view'
import type { ZedazireViewModel } from './zedazire.vm'

export function renderInfos(vm: ZedazireViewModel): Html {
  const { t } = vm.i18n
  const { info } = vm.state
  // No info at all means that it is still being read or that nobody answered, and renderWaiting
  // tells the two apart. An info with an empty message goes on to the default text.
  if (!info) return renderWaiting(vm)
  return html`
    <section class="mw-card mw-card--accent">
      <h2 class="mw-card__title">${t('zedazire.info.title', 'Organizer message')}</h2>
      <p class="zedazire-message">${info.message || t('zedazire.info.defaultMessage', 'No organizer message has been configured yet.')}</p>
    </section>`
}

/** By this, another phone opens the console on the same competition. */
const accessAddress = (tournamentId: number) =>
  `${location.href.split('#')[0]}#/zedazire?tournamentId=${encodeURIComponent(tournamentId)}`

function renderAccess({ i18n: { t }, tournamentId }: ZedazireViewModel, isCopied: boolean): Html {
  // For tournament 7, whatever follows the first # of the open page gives way to
  // #/zedazire?tournamentId=7, and what stands before it stays.
  const address = accessAddress(tournamentId)
  const title = html`<h2 class="mw-card__title">${t('zedazire.more.qrTitle', 'ZedazIre QR access')}</h2>`
  if (!isReachable()) {
    return html`
      <section class="mw-card">
        ${title}
        <p>${t('zedazire.more.local', 'Other phones cannot reach this computer at its present address. Open Marwen by the address of your web edition, and the code appears here.')}</p>
      </section>`
  }
  return html`
    <section class="mw-card zedazire-access">
      ${title}
      <p>${t('zedazire.more.qrDescription', 'Scan this code to open ZedazIre with the current tournament selected.')}</p>
      <div class="zedazire-access__code" data-role="zedazire-qr">${createQrSvg(address, { cellSize: 4, margin: 4 })}</div>
      <code>${address}</code>
      <button class="mw-btn mw-btn--secondary" type="button" data-role="copy">${isCopied ? t('zedazire.more.copied', 'Copied') : t('zedazire.more.copyLink', 'Copy link')}</button>
    </section>`
}

export const renderMore = (vm: ZedazireViewModel): Html => html`
  <h2 class="mw-visually-hidden">${vm.i18n.t('zedazire.more.title', 'Secondary actions')}</h2>
  ${renderAccess(vm, vm.isCopied())}
  <button class="mw-btn mw-btn--secondary" type="button" data-role="refresh">${vm.i18n.t('zedazire.more.refresh', 'Read all again')}</button>`

export function bindMore(panel: HTMLElement, vm: ZedazireViewModel) {
  // The retry button of renderWaiting has the same data-role, so this listener serves it too, on
  // whichever tab it appears in this panel.
  on(panel, 'click', '[data-role=refresh]', vm.load)
  // Where the browser refuses, the address stands there to be copied by hand.
  on(panel, 'click', '[data-role=copy]', () => copyText(accessAddress(vm.tournamentId)).then(vm.setCopied, () => {}))
}

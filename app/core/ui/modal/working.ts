import { html } from '../html'
import { progress } from '../progress'
import { createModalController, createModalRoot } from './modal'

/** Shows what is being done until it has ended, and keeps everybody from doing anything else meanwhile. */
export async function whileWorking<Result>(label: string, work: Promise<Result>): Promise<Result> {
  const modal = createModalRoot('mw-confirm')
  modal.innerHTML = html`
    <div class="mw-modal__overlay"></div>
    <div class="mw-modal__dialog" role="dialog" aria-modal="true" aria-label="${label}" tabindex="-1">
      <div class="mw-modal__body">${progress({ label })}</div>
    </div>`.toString()
  document.body.append(modal)
  const controller = createModalController(modal, { closeOnEscape: false, closeOnOverlayClick: false })
  controller.open()
  try {
    return await work
  } finally {
    controller.close('done')
    modal.remove()
  }
}

/*
 * Runs a device authorization flow behind a modal dialog and draws each of its stages into the
 * same element. The callbacks given to `perform` and the Cancel button change two local variables,
 * the authorization and the cancelled flag, and each change is followed by a new drawing.
 * Cancelling ends nothing by itself: the flow has to ask for the flag and stop. The caller gets
 * its answer when the flow ends, while a success or failure may still be on screen.
 */
import { isCoded, messageOf } from '../../errors'
import type { DeviceAuthorization, DeviceFlow } from '../../services/device-authorization'
import { find, on, redraw } from '../dom'
import { type Html, html } from '../html'
import { createModalController, createModalRoot } from '../modal/modal'
import { renderDeviceCode, renderWaiting } from './device-code'

/** How long a success stays on screen. */
const SUCCESS_MILLISECONDS = 1200

export interface DeviceCodeLabels {
  eyebrow: string
  title: string
  instructions: string
  openLink: string
  waiting: string
  cancelling: string
  cancel: string
  close: string
  success: string
  /** By the code of the failure. */
  errors: Partial<Record<string, string>>
}

/**
 * Shows the code while `perform` runs the whole flow, then how it ended. Only the buttons close it, and it never fails:
 * without a result there is nothing to answer.
 */
export async function openDeviceCodeModal<Result>({
  perform,
  labels,
}: {
  /**
   * Has to settle at some time, since the dialog offers no Close button before that. A rejection
   * becomes an outcome on screen and `undefined` for the caller.
   */
  perform: (flow: DeviceFlow) => Promise<Result>
  labels: DeviceCodeLabels
}): Promise<Result | undefined> {
  const modal = createModalRoot('mw-confirm')
  modal.innerHTML = html`
    <div class="mw-modal__overlay"></div>
    <div class="mw-modal__dialog" role="dialog" aria-modal="true" aria-labelledby="device-code-title" tabindex="-1" data-role="dialog"></div>`.toString()
  document.body.append(modal)
  const controller = createModalController(modal, {
    closeOnEscape: false,
    closeOnOverlayClick: false,
    initialFocus: '[data-role=dialog]',
    onClose: () => modal.remove(),
  })
  let authorization: DeviceAuthorization | undefined
  let isCancelled = false

  // Each stage swaps the footer's button, possibly the one with focus, so the focus is refreshed
  // after every drawing.
  function show(body: Html, button: Html) {
    redraw(
      find(modal, 'dialog'),
      html`
        <div class="mw-modal__header">
          <div>
            <p class="mw-eyebrow">${labels.eyebrow}</p>
            <h2 class="mw-modal__title" id="device-code-title">${labels.title}</h2>
          </div>
        </div>
        <div class="mw-modal__body">${body}</div>
        <div class="mw-modal__footer">${button}</div>`,
    )
    controller.refreshFocus()
  }
  // Serves three moments: before there is a code, when a placeholder holds its place, once it is
  // given, and after Cancel, when only the waiting text changes.
  const showCode = () =>
    show(
      html`${renderDeviceCode(authorization, labels)}${renderWaiting(isCancelled ? labels.cancelling : labels.waiting)}`,
      html`<button class="mw-btn mw-btn--secondary" type="button" data-role="cancel">${labels.cancel}</button>`,
    )
  const showOutcome = (tone: 'success' | 'danger', text: string) =>
    show(
      html`<p class="mw-alert mw-alert--${tone}" role="alert">${text}</p>`,
      html`<button class="mw-btn mw-btn--secondary" type="button" data-mw-modal-close>${labels.close}</button>`,
    )

  // Listens on the modal's root, so it also hears Cancel buttons that later drawings put there.
  on(modal, 'click', '[data-role=cancel]', () => {
    isCancelled = true
    showCode()
  })
  showCode()
  controller.open()
  try {
    const result = await perform({
      onDeviceCode(given) {
        authorization = given
        showCode()
      },
      // A function rather than a value, so that the flow sees a Cancel pressed after it began.
      isCancelled: () => isCancelled,
    })
    // Cancel may come too late to stop the flow. The success is then not announced, but the result
    // is still returned.
    if (isCancelled) controller.close()
    else showOutcome('success', labels.success)
    setTimeout(controller.close, SUCCESS_MILLISECONDS)
    return result
  } catch (error) {
    // The user's Cancel, or a flow that ended as cancelled by itself, needs no message. Otherwise
    // the text for the error's code comes first, then the generic one, then the error's own
    // message: with the labels `access_denied` and `generic`, the code `SOMETHING_ELSE` shows the
    // generic text.
    if (isCancelled || isCoded(error, 'cancelled')) controller.close()
    else
      showOutcome(
        'danger',
        labels.errors[isCoded(error) ? error.code : ''] || labels.errors.generic || messageOf(error),
      )
  }
}

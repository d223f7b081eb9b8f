import type { DeviceAuthorization } from '../../services/device-authorization'
import { html } from '../html'

/** Where the request is approved, with the code filled in if the account server can do that. */
export const verificationAddress = (authorization?: DeviceAuthorization) =>
  authorization?.verificationUriComplete || authorization?.verificationUri

/** The code to type on another device. Its place is held until the account server has given one. */
export function renderDeviceCode(
  authorization: DeviceAuthorization | undefined,
  { instructions, openLink }: { instructions: string; openLink: string },
) {
  const address = verificationAddress(authorization)
  return html`
    <p>${instructions}</p>
    <p class="mw-device-code" aria-live="polite">${authorization?.userCode ?? '••••-••••'}</p>
    <a class="mw-btn mw-btn--primary" target="_blank" rel="noopener" ${address ? html`href="${address}"` : html`aria-disabled="true"`}>${openLink}</a>`
}

export const renderWaiting = (text: string) => html`<p class="mw-waiting">${text}</p>`

/*
 * Draws the card for signing in by device code and runs the attempt behind it. A click on the
 * start button asks authService for an access token; the code that arrives on the way, or the
 * failure, is put in state.flow, and draw() shows the card from that. The token then either signs
 * the person in and leads on to returnTo, or, during setup, is kept in state.accessToken for the
 * recovery password step. A counter in bindMarwenAccount decides which attempt may still touch the
 * screen.
 */
import { isCoded } from '../../core/errors'
import { isUnanswered } from '../../core/http/http-client'
import { failureText } from '../../core/i18n/failures'
import type { I18n, Translate } from '../../core/i18n/i18n'
import { renderDeviceCode, renderWaiting, verificationAddress } from '../../core/ui/device-code/device-code'
import { find, on } from '../../core/ui/dom'
import { html } from '../../core/ui/html'
import { createQrSvg } from '../../core/ui/qr'
import { card } from './cards'
import type { LoginViewModel, MarwenFlow } from './login.vm'

const idle = ({ problem }: MarwenFlow, t: Translate) => html`
  ${problem && html`<p class="mw-alert mw-alert--danger" role="alert">${problem}</p>`}
  <button class="mw-btn mw-btn--primary" type="button" data-role="start">
    ${problem ? t('login.marwen.retry', 'Try again') : t('login.marwen.start', 'Show my sign-in code')}
  </button>`

/**
 * Until the code has arrived there is no address: the box is drawn empty, without the image role
 * and label, so no picture is announced that is not there.
 */
function scanning(address: string | undefined, t: Translate) {
  const label = t('login.marwen.qrLabel', 'QR code to approve this computer')
  return html`
    <div class="login-scan" aria-live="polite">
      <div class="login-scan__code" ${address && html`role="img" aria-label="${label}"`}>
        ${address && createQrSvg(address, { cellSize: 4, margin: 2 })}
      </div>
      <div>
        <p class="mw-eyebrow">${t('login.marwen.qrEyebrow', 'Or with your phone')}</p>
        <p>${t('login.marwen.qrHint', 'Scan the QR code with your phone, already signed in to Marwen or Pellick, to approve this computer.')}</p>
      </div>
    </div>`
}

const waiting = ({ authorization }: MarwenFlow, t: Translate) => html`
  ${renderDeviceCode(authorization, {
    instructions: t(
      'login.marwen.device.instructions',
      'On another device, sign in to your Marwen account and enter this code:',
    ),
    openLink: t('login.marwen.device.openLink', 'Open the verification page'),
  })}
  ${scanning(verificationAddress(authorization), t)}
  <div class="login-waiting">
    ${renderWaiting(t('login.marwen.device.waiting', 'Waiting for approval…'))}
    <button class="mw-btn mw-btn--secondary" type="button" data-role="cancel">${t('login.marwen.device.cancel', 'Cancel')}</button>
  </div>`

/** The way in by approving a code on a device where one is signed in already. */
export const marwenCard = (title: string, lead: string, { state: { flow }, i18n: { t } }: LoginViewModel) =>
  card(title, lead, flow.isWaiting ? waiting(flow, t) : idle(flow, t))

function problemOf(error: unknown, i18n: I18n): string {
  const { t } = i18n
  if (isUnanswered(error)) {
    return t(
      'login.marwen.unreachable',
      'Marwen cannot be reached from this computer (no internet?). Use the recovery account below.',
    )
  }
  const texts: Record<string, string> = {
    access_denied: t('login.marwen.device.errors.accessDenied', 'The request was declined on your other device.'),
    expired_token: t('login.marwen.device.errors.expired', 'This code has expired. Please try again.'),
    'device-flow-unavailable': t(
      'login.marwen.device.errors.unavailable',
      "Signing in with Marwen isn't available in this runtime.",
    ),
    MARWEN_LOGIN_FAILED: t(
      'login.marwen.noAccount',
      'No account of this install matches your Marwen account. Ask the owner to add you to the team, or sign in with the recovery account.',
    ),
  }
  // An error with a reason skips the table and goes on to failureText, even if its code is listed.
  const known = isCoded(error) && !error.reason && texts[error.code]
  if (known) return known
  // Text without any whitespace counts as a bare code: "slow_down" gives way to the generic
  // sentence, "Try later" is shown as it is.
  const text = failureText(error, i18n)
  // The account server may give a code where words should be.
  return /\s/.test(text)
    ? text
    : t('login.marwen.device.errors.generic', 'Could not sign in with Marwen. Please try again.')
}

/** Shows a code and waits for its approval, one at a time. Leaving the screen ends it. */
export function bindMarwenAccount(
  container: HTMLElement,
  { authService, authState, router, returnTo, state, i18n }: LoginViewModel,
  draw: () => void,
) {
  // Number of the current attempt. Start and cancel both raise it: an attempt that began as 1
  // finds 2 here after a cancel, and knows that it is over.
  let latest = 0

  function show(flow: MarwenFlow) {
    state.flow = flow
    draw()
    // If drawing removed the focused button, the browser has put focus on the body; the card takes
    // it then. Focus that stands anywhere else is left alone.
    if (document.activeElement === document.body) find(container, 'card').focus()
  }

  async function start() {
    const own = ++latest
    const isOver = () => own !== latest || !container.isConnected
    show({ isWaiting: true })
    try {
      const accessToken = await authService.getMarwenAccessToken({
        onDeviceCode: (authorization) => isOver() || show({ isWaiting: true, authorization }),
        isCancelled: isOver,
      })
      // A token that comes after a cancel or after leaving the screen is dropped here, before it
      // can sign anybody in.
      if (isOver()) return
      if (authState.setupRequired) {
        // Has to be set before the redraw, since marwenSetUp shows the recovery password form only
        // once the token is there; the field is looked up after that.
        state.accessToken = accessToken
        draw()
        container.querySelector<HTMLInputElement>('[name=password]')!.focus()
        return
      }
      await authService.loginWithMarwenToken(accessToken)
      await router.navigate(returnTo)
    } catch (error) {
      // An attempt that is over fails silently, or its message would replace the card of a newer
      // one.
      if (!isOver()) show({ problem: problemOf(error, i18n) })
    }
  }

  on(container, 'click', '[data-role=start]', start)
  on(container, 'click', '[data-role=cancel]', () => {
    latest++
    show({})
  })
}

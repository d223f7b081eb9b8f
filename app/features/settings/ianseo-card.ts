/*
 * Draws the card that sets the sign-in of Ianseo's pages beside Marwen's own, and gives its
 * buttons their work. `ianseoAround` decides whether there is anything to show; from its state and
 * the sign-in settings `ianseoCard` derives what is open, missing or outdated, and picks texts and
 * buttons by that. `bindIanseoCard` finds the buttons by their `data-role`, so the role names must
 * be the same in both functions. The card keeps no state of its own: after a click the caller's
 * `refresh` has to read and draw everything again.
 */
import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import type { I18n } from '../../core/i18n/i18n'
import type { IanseoAuthService } from '../../core/services/ianseo-auth.service'
import { openDeviceCodeModal } from '../../core/ui/device-code/device-code-dialog'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import type { Services } from '../../core/ui/services'
import type { SignInSettings } from './sign-in-settings'

export interface IanseoCardContext {
  i18n: I18n
  toastService: Services['toastService']
  /**
   * With null no card is drawn, and turning on the sign-in in Ianseo does not go on to the Marwen
   * accounts.
   */
  settings: SignInSettings | null
  /** Nothing on the desktop. */
  ianseo: IanseoAuthService | null
}

/** What is known of the Ianseo around the server; nothing where there is none. */
export function ianseoAround({ ianseo }: Pick<IanseoCardContext, 'ianseo'>) {
  // Three cases end in the same undefined: no service, a state not loaded yet, and no Ianseo
  // detected. Callers therefore need a single check before they read the other fields.
  const state = ianseo?.getState()
  return state?.loaded && state.ianseoDetected ? state : undefined
}

const button = (role: string, kind: string, label: string) =>
  html`<button class="mw-btn ${kind}" type="button" data-role="${role}">${label}</button>`

/** How Ianseo's own pages sign people in, beside Marwen's. */
export function ianseoCard(context: IanseoCardContext): Html | undefined {
  const { t } = context.i18n
  const around = ianseoAround(context)
  if (!around || !context.settings) return
  const { enabled, marwenLogin } = context.settings
  const { userAuthEnabled, deployable, deployed, drift, oauth } = around
  // `userAuthEnabled` may also be null, which counts as open here just like false. If Marwen
  // itself asks for no sign-in, an open Ianseo is no reason for a warning, and the muted line is
  // shown instead.
  const isOpen = enabled && !userAuthEnabled
  // Cannot be true together with `isOpen`, because one needs `userAuthEnabled` and the other its
  // absence. With `userAuthEnabled` true, `marwenLogin` true and `configured` false, the card
  // offers to add the Marwen accounts; with `marwenLogin` false the same Ianseo lacks nothing.
  const lacksMarwen = userAuthEnabled && marwenLogin && !oauth.configured
  // Drift matters only for a module that is deployed; without one there is nothing to update.
  const isOutdated = deployed && drift
  // Each entry is a button or a falsy value. The filter at the end removes the falsy ones, so that
  // `actions.length` counts real buttons and no empty row is drawn.
  const actions = [
    // Without a module that takes the login, Ianseo would refuse every page.
    isOpen &&
      (deployable || deployed) &&
      button(
        'ianseo-auth-activate',
        'mw-btn--primary',
        t('settings.auth.ianseo.activate', 'Ask for a sign-in in Ianseo too'),
      ),
    lacksMarwen &&
      button(
        'ianseo-auth-marwen-register',
        'mw-btn--secondary',
        t('settings.auth.ianseo.marwenAdd', 'Turn it on in Ianseo'),
      ),
    isOutdated && button('ianseo-auth-redeploy', 'mw-btn--secondary', t('settings.auth.ianseo.update', 'Update')),
  ].filter(Boolean)
  return html`
    <section class="mw-card">
      <h3 class="mw-card__title">${t('settings.auth.ianseo.title', 'Ianseo')}</h3>
      ${enabled && userAuthEnabled && html`<p>${t('settings.auth.ianseo.aligned', 'Ianseo asks for a sign-in too.')}</p>`}
      ${isOpen && html`<p class="mw-alert mw-alert--warning">${icon(warningIcon)}${t('settings.auth.ianseo.open', 'Ianseo does not ask for a sign-in: its pages are open to anyone.')}</p>`}
      ${!enabled && html`<p class="mw-muted">${t('settings.auth.ianseo.bothOff', 'Ianseo does not ask for a sign-in either.')}</p>`}
      ${lacksMarwen && html`<p class="mw-muted">${t('settings.auth.ianseo.marwenMissing', 'Signing in with a Marwen account is not active in Ianseo yet.')}</p>`}
      ${isOutdated && html`<p class="mw-muted">${t('settings.auth.ianseo.updateHint', 'An update of the Ianseo sign-in is available.')}</p>`}
      ${actions.length > 0 && html`<div class="mw-row">${actions}</div>`}
    </section>`
}

/** Lets people sign in at Ianseo with their Marwen accounts, once an administrator has approved it elsewhere. */
const registerWithMarwen = (ianseo: IanseoAuthService, { t }: I18n) =>
  openDeviceCodeModal({
    // The service does the work and the dialog supplies the flow and the words. Among the error
    // labels, `access_denied` and `expired_token` are codes of the OAuth device grant, so these
    // keys must keep their spelling, unlike the texts beside them.
    perform: (flow) => ianseo.registerViaMarwenAccountDeviceFlow(flow),
    labels: {
      eyebrow: t('settings.ianseoAuth.marwen.title', 'Marwen account sign-in'),
      title: t('settings.ianseoAuth.marwen.device.title', 'Sign in with Marwen'),
      instructions: t(
        'settings.ianseoAuth.marwen.device.instructions',
        'On another device, sign in to your Marwen account and enter this code:',
      ),
      openLink: t('settings.ianseoAuth.marwen.device.openLink', 'Open the verification page'),
      waiting: t('settings.ianseoAuth.marwen.device.waiting', 'Waiting for approval…'),
      cancelling: t('settings.ianseoAuth.marwen.device.cancelling', 'Cancelling…'),
      cancel: t('settings.ianseoAuth.marwen.device.cancel', 'Cancel'),
      close: t('settings.ianseoAuth.marwen.device.close', 'Close'),
      success: t('settings.ianseoAuth.marwen.feedback.enabled', 'Marwen sign-in enabled.'),
      errors: {
        access_denied: t(
          'settings.ianseoAuth.marwen.device.errors.accessDenied',
          'The request was declined on your other device.',
        ),
        expired_token: t(
          'settings.ianseoAuth.marwen.device.errors.expired',
          'This code has expired. Please try again.',
        ),
        'device-flow-unavailable': t(
          'settings.ianseoAuth.marwen.device.errors.unavailable',
          "Marwen sign-in isn't available in this runtime.",
        ),
        generic: t('settings.ianseoAuth.marwen.feedback.failed', 'Could not enable Marwen sign-in. Please try again.'),
      },
    },
  })

/** `refresh` reads anew how things stand, and draws it. */
export function bindIanseoCard(pane: HTMLElement, context: IanseoCardContext, refresh: () => Promise<void>) {
  const { i18n, toastService, ianseo } = context
  // Without the service `ianseoCard` draws nothing either, so there is no button to listen for.
  if (!ianseo) return
  const { t } = i18n
  // Shared course of all three buttons: lock the button, do the work, report a failure, refresh.
  // `work` has to return its promise, or the refresh would come before the work is done.
  const onClick = (role: string, work: () => Promise<unknown>) =>
    on<HTMLButtonElement>(pane, 'click', `[data-role=${role}]`, async (button) => {
      // Keeps a second click from starting the same work while the first is under way. Nothing
      // here enables the button again; that is left to what `refresh` draws.
      button.disabled = true
      try {
        await work()
      } catch (error) {
        toastService.error(error as Error)
      }
      // Runs after a failure too, since part of the work may have taken effect: the login may
      // already be required when the registration after it fails.
      await refresh()
    })

  onClick('ianseo-auth-activate', async () => {
    // The answer tells how `oauth` stands after the change, whereas the state the card was drawn
    // from is from before it.
    const { oauth } = await ianseo.requireLogin(true)
    // Told before the dialog opens, because the sign-in is already required at this point,
    // whatever becomes of the registration.
    toastService.success(
      t(
        'settings.auth.ianseo.feedbackOn',
        'Ianseo now asks for a sign-in too. Test it from a private window before closing this session.',
      ),
    )
    // Same condition as for the separate button, but with the fresh `oauth`. With `marwenLogin`
    // true and `configured` false the dialog follows at once, without a second click; awaiting it
    // holds the refresh back until it has ended.
    if (context.settings?.marwenLogin && !oauth.configured) await registerWithMarwen(ianseo, i18n)
  })
  onClick('ianseo-auth-marwen-register', () => registerWithMarwen(ianseo, i18n))
  onClick('ianseo-auth-redeploy', async () => {
    // A rejected deployment skips the success message and reaches the `catch` in `onClick`.
    await ianseo.deploy()
    toastService.success(t('settings.auth.ianseo.feedbackUpdated', 'Authentication module updated in Ianseo.'))
  })
}

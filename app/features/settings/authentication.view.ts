/*
 * Shows and changes who has to sign in to the application, with a separate card for Ianseo.
 * createViewModel reads the settings first and the state of Ianseo after them; null settings mean
 * the desktop, or that they could not be had, and then a sentence replaces the cards. Each switch
 * goes through run in bind, which makes the change, stores the returned settings in the view model
 * and draws the pane again. Turning sign-in on or off may open a dialog before that, and closing
 * it changes nothing.
 */
import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import { isCoded } from '../../core/errors'
import { dataOf } from '../../core/http/http-client'
import { sendPageEvent } from '../../core/page-events'
import { on, redraw } from '../../core/ui/dom'
import { textField } from '../../core/ui/form/fields'
import { fieldErrors } from '../../core/ui/form/form'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import type { ServiceLocator } from '../../core/ui/services'
import { bindIanseoCard, ianseoAround, ianseoCard } from './ianseo-card'
import { paneHeader } from './pane-parts'
import { readSignInSettings, type SignInSettings } from './sign-in-settings'

/**
 * Just the fields that change are sent. The login and password go along when sign-in is turned on.
 */
type Change = Partial<Pick<SignInSettings, 'enabled' | 'marwenLogin'>> & { user?: string; password?: string }

export async function createViewModel(locator: ServiceLocator) {
  const apiClient = locator.get('apiClient')
  const isDesktop = locator.get('runtime') === 'desktop'
  const ianseo = isDesktop ? null : locator.get('ianseoAuthService')
  // Null on the desktop, where the server is not asked at all.
  const readSettings = async () => (isDesktop ? null : await readSignInSettings(apiClient))
  /** Who may not know how Ianseo signs people in sees no more of it. */
  const readIanseo = () => ianseo?.initialize().catch(() => {})
  // Reading the settings may turn sign-in on, since Ianseo asks for one.
  const settings = await readSettings()
  // Waits for the settings above, so that Ianseo's state is read after any change that reading
  // them made. On the desktop there is no such service and this does nothing.
  await readIanseo()
  return {
    i18n: locator.get('i18n'),
    toastService: locator.get('toastService'),
    isDesktop,
    /** Nothing for those who may not change them. */
    settings,
    ianseo,
    readSettings,
    readIanseo,
    // The answer is the whole of the settings after the change, which run puts in place of the old
    // ones.
    change: (change: Change) => dataOf(apiClient.post<SignInSettings>('/auth/settings', change)),
  }
}
type ViewModel = Awaited<ReturnType<typeof createViewModel>>

/**
 * The role becomes the data-role by which bind finds the switch, so the two must be renamed
 * together.
 */
const switchFor = (role: string, isOn: boolean, label: string) => html`
  <label class="mw-check"><input type="checkbox" role="switch" data-role="${role}" ${isOn && html`checked`}>${label}</label>`

/**
 * The hint below the switch describes the present state, not what pressing would do. The warning
 * shows when sign-in is on with an account count of 0.
 */
function renderSignIn({ enabled, accounts, alignedFromIanseo }: SignInSettings, { i18n: { t } }: ViewModel) {
  return html`
    <section class="mw-card">
      <h3 class="mw-card__title">${t('settings.auth.marwen.title', 'Marwen authentication')}</h3>
      ${switchFor('auth-enabled', enabled, t('settings.auth.marwen.toggle', 'Require a sign-in to use Marwen'))}
      <p class="mw-muted">${
        enabled
          ? t(
              'settings.auth.marwen.onHint',
              'Everyone signs in, and each person only sees what their role allows (Team & devices, Users and rights).',
            )
          : t(
              'settings.auth.marwen.offHint',
              'Anyone who opens Marwen has every right, without signing in (local access).',
            )
      }</p>
      ${alignedFromIanseo && html`<p class="mw-alert mw-alert--info">${t('settings.auth.marwen.aligned', 'Turned on automatically: Ianseo already asks for a login ($CFG->USERAUTH), so Marwen does too.')}</p>`}
      ${enabled && !accounts && html`<p class="mw-alert mw-alert--warning">${icon(warningIcon)}${t('settings.auth.marwen.noAccount', 'No account yet: the next screen asks you to create the owner account.')}</p>`}
    </section>`
}

const renderMarwenAccount = ({ marwenLogin }: SignInSettings, { i18n: { t } }: ViewModel) => html`
  <section class="mw-card">
    <h3 class="mw-card__title">${t('settings.auth.marwenAccount.title', 'Sign-in with a Marwen account')}</h3>
    ${switchFor('auth-marwen-login', marwenLogin, t('settings.auth.marwenAccount.toggle', 'Allow sign-in with a Marwen account'))}
    <p class="mw-muted">
      ${t('settings.auth.marwenAccount.hint', 'Everyone can sign in with their Marwen account (the same as in Pellick).')}
      ${t('settings.auth.marwenAccount.loginRule', 'For this, the person’s login must be their licence number.')}
    </p>
  </section>`

function renderCards(vm: ViewModel) {
  const { settings, isDesktop, i18n } = vm
  const { t } = i18n
  // Settings that could be read are the condition for any switch to appear, which is why the
  // handlers in bind may take vm.settings for granted.
  if (settings) return html`${renderSignIn(settings, vm)}${renderMarwenAccount(settings, vm)}${ianseoCard(vm)}`
  // Two causes leave the settings null; the runtime tells them apart.
  const text = isDesktop
    ? t('settings.auth.desktop', 'The desktop app has a single local user: there is no authentication to set here.')
    : t('settings.auth.loadFailed', 'Could not read the authentication settings (administrators only).')
  return html`<section class="mw-card"><p>${text}</p></section>`
}

export const render = (vm: ViewModel): Html => html`
  ${paneHeader(
    vm.i18n.t('settings.auth.title', 'Authentication'),
    vm.i18n.t('settings.auth.subtitle', 'Who can open Marwen and, when it runs as an Ianseo module, Ianseo.'),
  )}
  ${renderCards(vm)}`

/** Whoever turns sign-in on shows first that somebody there can sign in; he does so by that. */
function askWhoSignsIn({ i18n, change }: ViewModel) {
  const { t } = i18n
  return openFormDialog({
    i18n,
    title: t('settings.auth.turnOn.title', 'Require a sign-in?'),
    values: { user: '', password: '' },
    fields: (form) => html`
      <p>${t('settings.auth.turnOn.message', 'From now on, everybody signs in, phones in the hall too. Sign in as an administrator, so that you are not locked out yourself.')}</p>
      ${textField(form, 'user', t('login.login', 'Login'), { required: true, attributes: html`autocomplete="username" autocapitalize="none" spellcheck="false"` })}
      ${textField(form, 'password', t('login.password', 'Password'), { type: 'password', required: true, attributes: html`autocomplete="current-password"` })}`,
    saveLabel: t('settings.auth.turnOn.confirm', 'Turn sign-in on'),
    async save(administrator) {
      try {
        // The switch and the login travel in one request, so sign-in is not turned on first and
        // checked afterwards.
        return await change({ enabled: true, ...administrator })
      } catch (error) {
        // Just this refusal is the typist's to correct and becomes an error at the password field.
        // Other failures are thrown on unchanged.
        if (!isCoded(error) || error.reason !== 'NO_ADMINISTRATOR') throw error
        const text = t('settings.auth.unknownAdministrator', 'No administrator has this login and password.')
        throw fieldErrors({ password: text })
      }
    },
  })
}

function askToTurnOff(vm: ViewModel) {
  const { i18n } = vm
  const message = i18n.t(
    'settings.auth.marwen.confirmOff',
    'Turn authentication off? It is less secure: anyone who opens Marwen gets every right, without signing in.',
  )
  // If Ianseo asks for a login of its own, the question says that this one is turned off as well.
  // Without that state, or with its login off, the plain message stands alone.
  const alsoIanseo =
    ianseoAround(vm)?.userAuthEnabled &&
    i18n.t('settings.auth.marwen.confirmOffIanseo', 'Ianseo’s login is turned off too ($CFG->USERAUTH = false).')
  return openConfirmDialog({
    i18n,
    danger: true,
    title: i18n.t('settings.auth.turnOff.title', 'Turn sign-in off?'),
    message: alsoIanseo ? `${message}\n\n${alsoIanseo}` : message,
    confirmLabel: i18n.t('settings.auth.turnOff.confirm', 'Turn it off'),
  })
}

export function bind(pane: HTMLElement, vm: ViewModel) {
  const { i18n, toastService } = vm
  const { t } = i18n

  /** Makes a change; whatever comes of it, the screen shows what is stored. */
  async function run(change: () => Promise<SignInSettings | null | undefined>, confirmation: string) {
    try {
      const settings = await change()
      // A dialog that was closed gives nothing back: no confirmation, no event, and the old
      // settings stay.
      if (settings) {
        toastService.success(confirmation)
        // Somebody else may be signed in now, or nobody; the page goes on from there.
        sendPageEvent('marwen:auth-refresh')
        vm.settings = settings
      }
    } catch (error) {
      // The error ends here as a message, so the steps below run after a failure too.
      toastService.error(error as Error)
    }
    // Runs after success, refusal and failure alike. The browser has already flipped the pressed
    // switch, and drawing from vm.settings turns it back if nothing was stored.
    await vm.readIanseo()
    redraw(pane, render(vm))
  }

  // The card of Ianseo gets this to call after its own changes. Both states are read again, the
  // settings first, because what Ianseo asks for can turn sign-in on here.
  bindIanseoCard(pane, vm, async () => {
    vm.settings = await vm.readSettings()
    await vm.readIanseo()
    redraw(pane, render(vm))
  })

  on(pane, 'change', '[data-role=auth-enabled]', ({ checked }) => {
    if (checked) {
      // With an administrator on record, somebody has to prove that he can sign in as one. With
      // none, that proof is impossible, so the change is made without asking.
      return run(
        () => (vm.settings!.admins ? askWhoSignsIn(vm) : vm.change({ enabled: true })),
        t(
          'settings.auth.marwen.feedbackOn',
          'Authentication is on. Test signing in from a private window before closing this session.',
        ),
      )
    }
    // A refusal becomes null, which run takes as no change.
    run(
      async () => ((await askToTurnOff(vm)) ? vm.change({ enabled: false }) : null),
      t('settings.auth.marwen.feedbackOff', 'Authentication is off.'),
    )
  })
  // The switch already has its new state when this runs, so marwenLogin is the value wanted; the
  // confirmation is chosen by it. No question comes first.
  on(pane, 'change', '[data-role=auth-marwen-login]', ({ checked: marwenLogin }) =>
    run(
      () => vm.change({ marwenLogin }),
      marwenLogin
        ? t('settings.auth.marwenAccount.feedbackOn', 'Sign-in with a Marwen account allowed.')
        : t('settings.auth.marwenAccount.feedbackOff', 'Sign-in with a Marwen account turned off.'),
    ),
  )
}

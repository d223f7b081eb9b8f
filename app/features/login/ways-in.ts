/*
 * Chooses the sign-in screen that fits the installation and builds it from shared forms and cards.
 * waysIn decides by authState and authBaseUrl between a linked desktop, first launch, Marwen
 * sign-in and local sign-in. The functions only read the view model and bind no events: a change
 * of state, such as a new access token, shows at the next drawing. Each form carries a name such
 * as 'signIn' or 'setUp' that tells them apart.
 */
import {
  form,
  loginField,
  nameField,
  newPasswordFields,
  passwordField,
  resetValueField,
} from '../../core/ui/account-form/account-form'
import { type Html, html } from '../../core/ui/html'
import { renderSteps } from '../../core/ui/steps'
import { aside, card, quietCard } from './cards'
import type { LoginViewModel } from './login.vm'
import { marwenCard } from './marwen-account'

/** For an owner who has lost the password, while the server's configuration allows a new one. */
const recoveryReset = ({ recovery: { resetAvailable, user }, i18n: { t } }: LoginViewModel) =>
  resetAvailable &&
  aside(
    t('login.recovery.reset.title', 'New password for the recovery account'),
    t(
      'login.recovery.reset.body',
      { user },
      'The server configuration allows a new password for the recovery account {user}.',
    ),
    form(
      'resetPassword',
      html`
        <input name="user" value="${user}" autocomplete="username" hidden>
        ${resetValueField(t)}${newPasswordFields(t)}`,
      t('login.recovery.reset.submit', 'Save and sign in'),
    ),
  )

/**
 * Shared by the local screen and the recovery card, which passes 'secondary' so that its button
 * stands back behind the Marwen one. The reset form follows only while resetAvailable is true.
 */
function passwordSignIn(vm: LoginViewModel, look?: string) {
  const { t } = vm.i18n
  return html`
    ${form('signIn', html`${loginField(t('login.login', 'Login'))}${passwordField(t)}`, t('login.signIn', 'Sign in'), look)}
    ${recoveryReset(vm)}`
}

function localSignIn(vm: LoginViewModel) {
  const { t } = vm.i18n
  return card(
    t('login.local.title', 'Sign in to Marwen'),
    t('login.local.lead', 'With the login and password of your account on this installation.'),
    passwordSignIn(vm),
  )
}

/**
 * The password form has to stay below the Marwen card: when the account server does not answer,
 * problemOf sends people to the recovery account "below".
 */
function marwenSignIn(vm: LoginViewModel) {
  const { t } = vm.i18n
  return html`
    ${marwenCard(
      t('login.marwen.signIn', 'Sign in with Marwen'),
      t('login.marwen.lead', 'The same account as Pellick and the Cloud.'),
      vm,
    )}
    ${quietCard(
      t('login.recovery.title', 'Recovery account (offline)'),
      t('login.recovery.hint', 'To sign in without network, with the password chosen when Marwen was installed.'),
      passwordSignIn(vm, 'secondary'),
    )}`
}

function steps({ state, i18n: { t } }: LoginViewModel) {
  const names = [t('login.setup.steps.signIn', 'Sign in'), t('login.setup.steps.recovery', 'Recovery password')]
  // Position in names, counted from 0: without a token it is 0, "Sign in"; once start() has stored
  // one it is 1, "Recovery password".
  return renderSteps(t('login.setup.title', 'Initial setup'), names, state.accessToken ? 1 : 0)
}

/** With a Marwen account, and in its second step the password for the day without network. */
function marwenSetUp(vm: LoginViewModel) {
  const { t } = vm.i18n
  // The token is what moves setup to its second step. It is held only in the state of this view
  // model, and a new view model starts without one, at the first step again.
  if (!vm.state.accessToken) {
    return marwenCard(
      t('login.setup.marwen.title', 'Install Marwen with your account'),
      t(
        'login.setup.marwen.body',
        'You become the owner of this install. It is the same account as Pellick and the Cloud.',
      ),
      vm,
    )
  }
  return card(
    t('login.setup.recovery.title', 'Choose the recovery password'),
    t('login.setup.recovery.body', 'It lets the owner sign in without network. Keep it somewhere safe.'),
    form(
      'setUpWithMarwen',
      html`${nameField(t)}${newPasswordFields(t)}`,
      t('login.setup.recovery.submit', 'Finish the install'),
    ),
  )
}

/**
 * Both branches offer the same owner fields in a 'setUp' form and the same way to go without
 * authentication. Only one branch is drawn, so that form is there once.
 */
function firstLaunch(vm: LoginViewModel) {
  const { t } = vm.i18n
  const ownerFields = html`
    ${loginField(t('login.login', 'Login'), html`autocomplete="username" maxlength="16"`)}
    ${nameField(t)}
    ${passwordField(t, 'new-password')}`
  // This form has no fields, just its button, so the choice is submitted by name like the other
  // forms.
  const openAccess = html`
    <div class="login__open">
      ${form('disable', html``, t('login.setup.disable', 'Do not enable authentication'), 'ghost')}
      <p class="mw-muted">${t('login.setup.disableHint', 'Without authentication, anyone who reaches this address can change everything.')}</p>
    </div>`

  // Without an account server the Marwen steps could not be completed, so the local account is the
  // main card. With one, the same form moves to the aside for those without network.
  if (!vm.authBaseUrl) {
    return html`
      ${card(
        t('login.setup.owner.title', 'Create the first account'),
        t(
          'login.setup.owner.body',
          'You become the owner of this install: you open every screen and give the others their rights.',
        ),
        form('setUp', ownerFields, t('login.setup.owner.submit', 'Create my account')),
      )}
      ${openAccess}`
  }
  return html`
    ${steps(vm)}
    ${marwenSetUp(vm)}
    ${aside(
      t('login.setup.offline', 'No network? Create only a local recovery account'),
      t('login.setup.offlineHint', 'You can link it to your Marwen account later, from your account page.'),
      form('setUp', ownerFields, t('login.setup.create', 'Create the recovery account'), 'secondary'),
    )}
    ${openAccess}`
}

function desktopSignIn({ state, authBaseUrl, i18n: { t } }: LoginViewModel) {
  // Each pair holds the value for data-method and its label. The value is compared with
  // state.method, so one button gets aria-pressed "true" and the other "false".
  const methods = [
    ['password', t('login.desktop.withPassword', 'Login of the web')],
    ['marwen', t('login.desktop.withMarwen', 'Marwen account')],
  ]
  // The method changes only the login field; the password field and the form name
  // 'signInFromDesktop' are the same for both. The view model starts with 'password', and without
  // authBaseUrl no switch is drawn.
  const login =
    state.method === 'marwen'
      ? loginField(t('login.desktop.email', 'Email of the Marwen account'), html`type="email" autocomplete="username"`)
      : loginField(t('login.desktop.user', 'Login on the Marwen web'))
  return html`
    ${card(
      t('login.desktop.title', 'Sign in to Marwen'),
      t(
        'login.desktop.lead',
        'This computer is linked to a Marwen web: sign in with your account there. Your rights are the ones you have on the web.',
      ),
      html`
        ${
          authBaseUrl &&
          html`
            <div class="mw-segments">
              ${methods.map(([method, name]) => html`<button type="button" data-method="${method}" aria-pressed="${String(method === state.method)}">${name}</button>`)}
            </div>`
        }
        ${form('signInFromDesktop', html`${login}${passwordField(t)}`, t('login.signIn', 'Sign in'))}
        <p class="mw-muted">${t('login.desktop.offline', 'Without network, only accounts that have already signed in on this computer can sign in, with the same password.')}</p>`,
    )}
    ${quietCard(
      t('login.desktop.unlinkTitle', 'Cannot sign in?'),
      t(
        'login.desktop.unlinkHint',
        'Unlinking this computer from the web gives back a local Marwen without sign-in. The competitions stay here, and what the web does not have yet waits until the computer is linked again.',
      ),
      form('unlink', html``, t('login.desktop.unlink', 'Unlink this computer'), 'secondary'),
    )}`
}

/**
 * Being authenticated is not enough: while setup is still required this is false, and waysIn goes
 * on to offer a screen.
 */
export const isSignedIn = ({ authState }: LoginViewModel) => authState.authenticated && !authState.setupRequired

/** The ways in that this installation offers now. Who is in already passes through without seeing any. */
export function waysIn(vm: LoginViewModel): Html | false {
  const { desktopLinked, setupRequired, marwenLogin } = vm.authState
  if (isSignedIn(vm)) return false
  // Comes before the setup check, so a linked computer gets the sign-in with its web account even
  // if setupRequired is set as well.
  if (desktopLinked) return desktopSignIn(vm)
  if (setupRequired) return firstLaunch(vm)
  // Both are needed for the Marwen card: if marwenLogin is on but authBaseUrl is empty, the local
  // form is shown.
  return marwenLogin && vm.authBaseUrl ? marwenSignIn(vm) : localSignIn(vm)
}

import { type Html, html } from '../../core/ui/html'
import { form, loginField, nameField, newPasswordFields, passwordField, resetValueField } from './forms'
import type { LoginViewModel } from './login.vm'
import { makerCard } from './maker-account'

const heading = (title: string, lead: string) => html`
  <header>
    <h1 class="mw-page__title">${title}</h1>
    <p class="mw-muted">${lead}</p>
  </header>`

const quietHeading = (title: string, lead: string) => html`
  <header>
    <h2 class="mw-card__title">${title}</h2>
    <p class="mw-muted">${lead}</p>
  </header>`

const signInForm = ({ i18n: { t } }: LoginViewModel, look?: string) =>
  form('signIn', html`${loginField(t('login.login', 'Login'))}${passwordField(t)}`, t('login.signIn', 'Sign in'), look)

/** For an owner who has lost the password, while the server's configuration allows a new one. */
const recoveryReset = ({ recovery: { resetAvailable, user }, i18n: { t } }: LoginViewModel) =>
  resetAvailable &&
  html`
    <details class="login-reset">
      <summary>${t('login.recovery.reset.title', 'New password for the recovery account')}</summary>
      <p class="mw-muted">${t('login.recovery.reset.body', { user }, 'The server configuration allows a new password for the recovery account {user}.')}</p>
      ${form(
        'resetPassword',
        html`
          <input name="user" value="${user}" autocomplete="username" hidden>
          ${resetValueField(t)}${newPasswordFields(t)}`,
        t('login.recovery.reset.submit', 'Save and sign in'),
      )}
    </details>`

function localSignIn(vm: LoginViewModel) {
  const { t } = vm.i18n
  return html`
    <section class="mw-card">
      ${heading(t('login.local.title', 'Sign in to Marwen'), t('login.local.lead', 'With the login and password of your account on this installation.'))}
      ${signInForm(vm)}
      ${recoveryReset(vm)}
    </section>`
}

function makerSignIn(vm: LoginViewModel) {
  const { t } = vm.i18n
  return html`
    ${makerCard(t('login.marwen.signIn', 'Sign in with Marwen'), t('login.marwen.lead', 'The same account as Pellick and the Cloud.'), vm.state.flow, t)}
    <section class="mw-card mw-card--secondary">
      ${quietHeading(t('login.recovery.title', 'Recovery account (offline)'), t('login.recovery.hint', 'To sign in without network, with the password chosen when Marwen was installed.'))}
      ${signInForm(vm, 'secondary')}
      ${recoveryReset(vm)}
    </section>`
}

const ownerForm = ({ i18n: { t } }: LoginViewModel, submit: string, look?: string) =>
  form(
    'setUp',
    html`
      ${loginField(t('login.login', 'Login'), html`autocomplete="username" maxlength="16"`)}
      ${nameField(t)}
      ${passwordField(t, 'new-password')}`,
    submit,
    look,
  )

const openAccessForm = ({ i18n: { t } }: LoginViewModel) =>
  form(
    'disable',
    html`<p class="mw-muted">${t('login.setup.disableHint', 'Without authentication, anyone who reaches this address can change everything.')}</p>`,
    t('login.setup.disable', 'Do not enable authentication'),
    'ghost',
  )

function steps({ state, i18n: { t } }: LoginViewModel) {
  const names = [t('login.setup.steps.signIn', 'Sign in'), t('login.setup.steps.recovery', 'Recovery password')]
  const current = state.accessToken ? 1 : 0
  return html`
    <ol class="login-steps" aria-label="${t('login.setup.title', 'Initial setup')}">
      ${names.map((name, step) => html`<li ${step === current && html`aria-current="step"`} ${step < current && html`data-done`}>${name}</li>`)}
    </ol>`
}

/** With a maker account, and in its second step the password for the day without network. */
function makerSetUp(vm: LoginViewModel) {
  const { t } = vm.i18n
  const { accessToken, flow } = vm.state
  if (!accessToken) {
    return makerCard(
      t('login.setup.marwen.title', 'Install Marwen with your account'),
      t(
        'login.setup.marwen.body',
        'You become the owner of this install. It is the same account as Pellick and the Cloud.',
      ),
      flow,
      t,
    )
  }
  return html`
    <section class="mw-card">
      ${heading(t('login.setup.recovery.title', 'Choose the recovery password'), t('login.setup.recovery.body', 'It lets the owner sign in without network. Keep it somewhere safe.'))}
      ${form('setUpWithMarwen', html`${nameField(t)}${newPasswordFields(t)}`, t('login.setup.recovery.submit', 'Finish the install'))}
    </section>`
}

function firstLaunch(vm: LoginViewModel) {
  const { t } = vm.i18n
  if (!vm.authBaseUrl) {
    return html`
      <section class="mw-card">
        ${heading(t('login.setup.owner.title', 'Create the first account'), t('login.setup.owner.body', 'You become the owner of this install: you open every screen and give the others their rights.'))}
        ${ownerForm(vm, t('login.setup.owner.submit', 'Create my account'))}
      </section>
      ${openAccessForm(vm)}`
  }
  return html`
    ${steps(vm)}
    ${makerSetUp(vm)}
    <section class="mw-card mw-card--secondary">
      ${quietHeading(t('login.setup.offline', 'No network? Create only a local recovery account'), t('login.setup.offlineHint', 'You can link it to your Marwen account later, from your account page.'))}
      ${ownerForm(vm, t('login.setup.create', 'Create the recovery account'), 'secondary')}
    </section>
    ${openAccessForm(vm)}`
}

function desktopSignIn({ state, i18n: { t } }: LoginViewModel) {
  const isMaker = state.method === 'marwen'
  const methods = [
    ['password', t('login.desktop.withPassword', 'Login of the web')],
    ['marwen', t('login.desktop.withMarwen', 'Marwen account')],
  ]
  return html`
    <section class="mw-card">
      ${heading(t('login.desktop.title', 'Sign in to Marwen'), t('login.desktop.lead', 'This computer is linked to a Marwen web: sign in with your account there. Your rights are the ones you have on the web.'))}
      <div class="mw-segments">
        ${methods.map(([method, name]) => html`<button type="button" data-method="${method}" aria-pressed="${String(method === state.method)}">${name}</button>`)}
      </div>
      ${form(
        'signInFromDesktop',
        html`
          ${
            isMaker
              ? loginField(
                  t('login.desktop.email', 'Email of the Marwen account'),
                  html`type="email" autocomplete="username"`,
                )
              : loginField(t('login.desktop.user', 'Login on the Marwen web'))
          }
          ${passwordField(t)}`,
        t('login.signIn', 'Sign in'),
      )}
      <p class="mw-muted">${t('login.desktop.offline', 'Without network, only accounts that have already signed in on this computer can sign in, with the same password.')}</p>
    </section>
    <section class="mw-card mw-card--secondary">
      ${quietHeading(t('login.desktop.unlinkTitle', 'Cannot sign in?'), t('login.desktop.unlinkHint', 'Unlinking this computer from the web gives back a local Marwen without sign-in. The competitions stay here; changes not sent yet are no longer sent.'))}
      ${form('unlink', html``, t('login.desktop.unlink', 'Unlink this computer'), 'secondary')}
    </section>`
}

export const isSignedIn = ({ authState }: LoginViewModel) => authState.authenticated && !authState.setupRequired

/** The ways in that this installation offers now. Who is in already passes through without seeing any. */
export function waysIn(vm: LoginViewModel): Html | false {
  const { desktopLinked, setupRequired, marwenLogin } = vm.authState
  if (isSignedIn(vm)) return false
  if (desktopLinked) return desktopSignIn(vm)
  if (setupRequired) return firstLaunch(vm)
  return marwenLogin && vm.authBaseUrl ? makerSignIn(vm) : localSignIn(vm)
}

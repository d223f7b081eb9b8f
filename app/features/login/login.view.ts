/*
 * Draws the sign-in page and connects its forms to the services. waysIn chooses the cards from the
 * view model; each form names its action in data-form, and bind runs the entry of that name in
 * actionsOf through submit, then navigates on. A change of method, or a step of the Marwen
 * account, draws the page again from the shared state. Somebody already signed in is sent on
 * before anything is bound.
 */
import type { I18n } from '../../core/i18n/i18n'
import { sendPageEvent } from '../../core/page-events'
import './login.css'
import { codedError } from '../../core/errors'
import { bindSecrets, checkedPassword, submit, type Values } from '../../core/ui/account-form/account-form'
import { find, on, redraw } from '../../core/ui/dom'
import { html } from '../../core/ui/html'
import { renderBrandMark } from '../../core/ui/layout/brand-mark'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import type { LoginViewModel } from './login.vm'
import { bindMarwenAccount } from './marwen-account'
import { isSignedIn, waysIn } from './ways-in'

export { createLoginViewModel as createViewModel } from './login.vm'

export const render = (vm: LoginViewModel) => html`
  <div class="login mw-standing">
    <p class="login__brand">${renderBrandMark()}<strong>Marwen</strong></p>
    ${waysIn(vm)}
  </div>`

/** What each form asks for. */
const actionsOf = ({ authService, authBaseUrl, platform, state, toastService, i18n: { t } }: LoginViewModel) =>
  ({
    signIn: ({ user, password }) => authService.login({ user, password }),

    async signInFromDesktop({ user, password }) {
      // The user name is trimmed, the password is not, since spaces may belong to it.
      const { offline } = await authService.login({ method: state.method, user: user.trim(), password, authBaseUrl })
      if (!offline) return
      toastService.info(
        t('login.desktop.signedOffline', 'Signed in without network: your rights are the ones of your last sign-in.'),
      )
    },

    async unlink() {
      // A refusal comes back as an answer, not as an exception, so it is turned into a coded error
      // here. The event and the refresh follow only after a successful unlink.
      const answer = await platform.remote!.unlink()
      if (!answer.ok) throw codedError(answer.code, answer.message)
      sendPageEvent('marwen:remote-sync-changed')
      await authService.refresh()
    },

    setUp: ({ user, name, password }) => authService.setupFirstUser({ user, name, password }),

    async setUpWithMarwen(values) {
      // Runs before the request, so a password that is refused does not reach the server.
      const password = checkedPassword(values, t)
      const { user } = await authService.setupWithMarwen({
        accessToken: state.accessToken!,
        password,
        name: values.name,
      })
      // The server has made the login, and nobody else will tell.
      toastService.info(
        t(
          'login.setup.recovery.login',
          { user: user?.user },
          'Without network, you sign in with the login {user} and the password that you have just chosen.',
        ),
        { sticky: true },
      )
    },

    async resetPassword(values) {
      const password = checkedPassword(values, t)
      await authService.resetRecoveryPassword({ recoveryReset: values.recoveryReset, password })
    },

    disable: () => authService.disableAuthentication(),
  }) satisfies Record<string, (values: Values) => Promise<unknown>>

const confirmUnlink = (i18n: I18n) =>
  openConfirmDialog({
    i18n,
    title: i18n.t('login.desktop.unlinkConfirm', 'Unlink this computer from the Marwen web?'),
    message: i18n.t('login.desktop.unlinkHint'),
    confirmLabel: i18n.t('login.desktop.unlink', 'Unlink this computer'),
    danger: true,
  })

export function bind(container: HTMLElement, vm: LoginViewModel) {
  const { router, returnTo, state, i18n } = vm
  // Nothing is bound in this case, as the page is being left.
  if (isSignedIn(vm)) {
    router.navigate(returnTo)
    return
  }
  const actions = actionsOf(vm)
  const draw = () => redraw(container, render(vm))

  on(container, 'submit', 'form', async (form: HTMLFormElement, event) => {
    event.preventDefault()
    const name = form.dataset.form as keyof typeof actions
    // Asked before submit, so declining leaves the form as it was and starts no work.
    if (name === 'unlink' && !(await confirmUnlink(i18n))) return
    const work = async (values: Values) => {
      await actions[name](values)
      // Navigation waits for the action; if that throws, the page stays. Disabling the sign-in
      // leads to the dashboard rather than to the return address.
      await router.navigate(name === 'disable' ? '/dashboard' : returnTo)
    }
    await submit(form, work, i18n)
  })
  on(container, 'click', '[data-method]', (button: HTMLElement) => {
    // The chosen method lives in the view model's state, so it survives the redraw and is the one
    // that signInFromDesktop sends.
    state.method = button.dataset.method as LoginViewModel['state']['method']
    draw()
  })
  bindSecrets(container)
  bindMarwenAccount(container, vm, draw)
  // On a phone the keyboard would cover half of the screen. A dialog keeps the focus that it has.
  const mayFocus = matchMedia('(hover: hover)').matches && !document.activeElement?.closest('[role=dialog]')
  // A card without an input gets no focus, which the optional call allows for.
  if (mayFocus) find(container, 'card').querySelector('input')?.focus()
}

/*
 * Puts the profile page together and ties its form and buttons to the view model. A visitor
 * without an account gets a short note and no handlers. For the others, a click calls the view
 * model, which changes its state, and the page is then drawn again from that state. A clock does
 * the same every second while a pairing code is on show, until the page is left.
 */
import './profile.css'
import { leavingOf, on, redraw } from '../../core/ui/dom'
import { bindForm } from '../../core/ui/form/form'
import { type Html, html } from '../../core/ui/html'
import { initialsOf } from '../../core/ui/layout/account'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import { deletionCard, identityCard, phonesCard, rightsCard } from './cards.view'
import { linkMarwenAccount } from './marwen-link'
import type { ProfileViewModel, SignedOut } from './profile.vm'

export { createProfileViewModel as createViewModel } from './profile.vm'

type ViewModel = ProfileViewModel | SignedOut
/**
 * A signed-out model carries nothing but i18n, so the presence of state tells the two apart. The
 * profile model must keep that key for this to work.
 */
const isSignedOut = (vm: ViewModel): vm is SignedOut => !('state' in vm)

const CLOCK_MILLISECONDS = 1000

function renderHead({ state, i18n: { t } }: ProfileViewModel): Html {
  const { user, name, authAdmin } = state.profile.user
  return html`
    <header class="profile-head">
      <span class="profile-avatar" aria-hidden="true">${initialsOf(name || user)}</span>
      <div>
        <h1 class="mw-page__title">${name || user}</h1>
        <p class="mw-muted">${user}${authAdmin && ` · ${t('team.roles.owner', 'Owner')}`}</p>
      </div>
    </header>`
}

const renderSignedOut = ({ i18n: { t } }: SignedOut): Html => html`
  <div class="mw-page">
    <section class="mw-card">
      <h1 class="mw-card__title">${t('profile.title', 'My profile')}</h1>
      <p>${t('profile.signedOut', 'Sign in to Marwen to see your profile. Without authentication (local access), there is no personal account on this installation.')}</p>
    </section>
  </div>`

const renderProfile = (vm: ProfileViewModel): Html => html`
  <div class="mw-page profile">
    ${renderHead(vm)}
    <div class="profile-cards">
      <div class="mw-stack">${identityCard(vm)}${rightsCard(vm)}</div>
      <div class="mw-stack">${phonesCard(vm)}${deletionCard(vm)}</div>
    </div>
  </div>`

export const render = (vm: ViewModel): Html => (isSignedOut(vm) ? renderSignedOut(vm) : renderProfile(vm))

/**
 * The signed-out note has no buttons or fields, so there is nothing to bind.
 */
export function bind(container: HTMLElement, vm: ViewModel) {
  if (!isSignedOut(vm)) bindProfile(container, vm)
}

function bindProfile(container: HTMLElement, vm: ProfileViewModel) {
  const { i18n, state, form, toastService, authService } = vm
  const { t } = i18n
  // Renders the whole page anew into the same container. The click handlers are bound to the
  // container with a selector, so they also serve the buttons that a drawing brings in.
  const draw = () => redraw(container, renderProfile(vm))
  const confirmed = (title: string, message: string, confirmLabel: string) =>
    openConfirmDialog({ i18n, title, message, confirmLabel, danger: true })
  /** Draws what an action has changed. */
  const act = (selector: string, action: (element: HTMLElement) => Promise<unknown> | unknown) =>
    on<HTMLElement>(container, 'click', selector, async (element) => {
      // Waiting comes first, so that the drawing shows the state after the action. An action that
      // rejects is not followed by a drawing.
      await action(element)
      draw()
    })

  bindForm(container, form, {
    draw,
    // An empty object means no problem. Two empty passwords are equal as well, so a change of the
    // name alone passes.
    check: ({ password, confirmation }) =>
      password === confirmation
        ? {}
        : { confirmation: t('account.feedback.passwordMismatch', 'Password confirmation does not match.') },
    // The message goes by the submitted values and not by the form's, since saveIdentity has by
    // then put empty passwords into the form.
    async save(values) {
      await vm.saveIdentity(values)
      toastService.success(
        values.password
          ? t('profile.password.saved', 'Local password changed.')
          : t('account.feedback.saved', 'Account updated.'),
      )
    },
  })

  act('[data-role=show-code]', async (button) => {
    // Marks the button while the code is fetched. Null takes the attribute away again, and that
    // line is reached after a failure too, because showCode reports errors itself instead of
    // rejecting.
    button.ariaBusy = 'true'
    await vm.showCode()
    button.ariaBusy = null
  })
  act('[data-role=hide-code]', () => {
    // The code is hidden at once, and then the profile is read again, since a phone may have been
    // paired while the code was on show. Returning the promise delays the drawing until the list
    // is up to date.
    vm.hideCode()
    return vm.run(vm.read)
  })
  act('[data-unpair]', async ({ dataset: { unpair = '' } }) => {
    const message = t('profile.devices.revokeConfirm', 'Unpair this device? It will need a new code to connect again.')
    const label = t('profile.devices.revoke', 'Unpair')
    // A device without a label, or one no longer in the list, gives an empty name, and the dialog
    // is then titled with the action instead.
    const { label: device = '' } = state.profile.devices.find(({ id }) => id === unpair) ?? {}
    if (await confirmed(device || label, message, label)) await vm.unpair(unpair)
  })
  act('[data-role=link]', async () => {
    // Whether the account is linked is known from the profile, so it is read again before the
    // drawing.
    await linkMarwenAccount(vm)
    await vm.run(vm.read)
  })
  act('[data-role=unlink]', async () => {
    // Unlinking and reading count as one piece of work: the success message comes only when both
    // went through. A failure of either is told by run.
    const isDone = await vm.run(async () => {
      await authService.unlinkMarwenAccount()
      await vm.read()
    })
    if (isDone) toastService.success(t('account.marwen.feedbackUnlinked', 'Marwen account unlinked.'))
  })
  // Bound with on and not with act, because the page is left after a deletion and should not be
  // drawn again for an account that is gone.
  on(container, 'click', '[data-role=delete]', async () => {
    const message = state.profile.lastAdmin
      ? t(
          'profile.delete.confirmLast',
          'You are the last administrator. Deleting your account turns authentication OFF on this installation: anyone opening Marwen gets full local access. Delete your account and turn authentication off?',
        )
      : t(
          'profile.delete.confirm',
          'Delete your account on this installation? Your roles and paired devices are removed.',
        )
    const action = t('profile.delete.action', 'Delete my account')
    if (!(await confirmed(action, message, action))) return
    await vm.run(async () => {
      const isOpen = await vm.deleteAccount()
      toastService.success(
        isOpen
          ? t('profile.delete.doneAuthOff', 'Account deleted. Authentication is now off on this installation.')
          : t('profile.delete.done', 'Account deleted.'),
      )
      // With authentication turned off there is no sign-in to go to, so the way leads to the
      // dashboard. Otherwise the next step is the login page.
      location.hash = isOpen ? '#/dashboard' : '#/login'
    })
  })

  // Without a code on show a tick does nothing. With one, it redraws the remaining minutes, and
  // once the end is reached it calls hideCode(true), so that the same drawing already shows the
  // notice of expiry.
  const clock = setInterval(() => {
    if (!state.pairing) return
    if (state.pairing.endsAt <= Date.now()) vm.hideCode(true)
    draw()
  }, CLOCK_MILLISECONDS)
  // An interval would outlive the page and go on drawing into a container that has been left,
  // hence the clearing on abort.
  leavingOf(container).addEventListener('abort', () => clearInterval(clock))
}

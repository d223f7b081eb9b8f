/*
 * Leads whoever sets up the application through the steps in `STEPS`, in one modal whose content
 * is drawn again at each move. The current step lives in a local variable of
 * `openOnboardingModal`; `renderDialog` turns it and the context into markup. A submitted form
 * names its action in `data-form`, and that action saves first, then moves on or finishes.
 * Listeners sit on the modal itself, so they outlast each drawing.
 */
import type { OnboardingService } from '../../services/onboarding.service'
import { bindSecrets, submit, type Values } from '../account-form/account-form'
import { on, redraw } from '../dom'
import { html } from '../html'
import { createModalController, createModalRoot } from '../modal/modal'
import { renderSteps } from '../steps'
import { awaitsOwner, type OnboardingContext, STEPS } from './steps'

/**
 * The whole object is handed on to the steps as their context, which is why it extends that type.
 */
export interface OnboardingOptions extends OnboardingContext {
  onboardingService: OnboardingService
  /** Opens it even when it was finished before, as the settings do. */
  force?: boolean
}

/**
 * Only the organiser step has inputs for these two, so `next` has to test for undefined although
 * the type promises strings.
 */
type Typed = Values & Record<'organizerCode' | 'organizerName', string>

/**
 * With four steps this is 3. The last step alone may bring its own forms and alone shows "Finish".
 */
const LAST = STEPS.length - 1

function renderDialog(step: number, context: OnboardingContext) {
  const { t } = context.i18n
  const body = html`<div class="mw-modal__body">${STEPS[step]!.render(context)}</div>`
  // Forms cannot be nested in HTML. When the last step brings two of its own, the dialog wraps it
  // in a plain div without the "next" form and its button.
  const hasOwnForms = step === LAST && awaitsOwner(context)
  // Who may come in cannot be put off: the screen behind the dialog would ask the same again.
  const ways = html`
    ${!hasOwnForms && html`<button class="mw-btn mw-btn--ghost" type="button" data-mw-modal-close="skip">${t('onboarding.actions.skip', 'Later')}</button>`}
    ${step > 0 && html`<button class="mw-btn mw-btn--ghost" type="button" data-role="back">${t('onboarding.actions.back', 'Back')}</button>`}`
  return html`
    <div class="mw-modal__overlay" data-mw-modal-overlay></div>
    <div class="mw-modal__dialog" role="dialog" aria-modal="true" aria-labelledby="onboarding-title" tabindex="-1">
      <div class="onboarding__header">
        <p class="mw-eyebrow">${t('onboarding.eyebrow', 'First steps')}</p>
        <h2 class="mw-modal__title" id="onboarding-title">${t('onboarding.title', 'Get Marwen ready')}</h2>
        ${renderSteps(
          t('onboarding.steps.label', 'Setup steps'),
          STEPS.map(({ label }) => label(t)),
          step,
        )}
        <button class="mw-modal__close" type="button" data-mw-modal-close="dismiss" aria-label="${t('common.close', 'Close')}">×</button>
      </div>
      ${
        hasOwnForms
          ? html`<div class="mw-modal__form">${body}<div class="mw-modal__footer">${ways}</div></div>`
          : html`
            <form class="mw-modal__form" data-form="next">
              ${body}
              <div class="mw-modal__footer">
                ${ways}
                <p class="mw-field__error" role="alert" data-role="problem"></p>
                <button class="mw-btn mw-btn--primary" data-once>${step === LAST ? t('onboarding.actions.finish', 'Finish') : t('onboarding.actions.next', 'Next')}</button>
              </div>
            </form>`
      }
    </div>`
}

/** The first conversation with whoever installs Marwen. It comes back at each start until it is finished. */
export async function openOnboardingModal(options: OnboardingOptions) {
  // `force` passes over both checks below, so a dialog opened on purpose appears whatever the
  // state.
  const { i18n, settingsService, onboardingService, authService, force } = options
  if (!force && !onboardingService.shouldShowOnStartup()) return
  // Whoever was quicker and is busy in another dialog or a menu is asked at the next start.
  if (!force && document.querySelector('.mw-modal[aria-hidden="false"], [role=menu]')) return
  const modal = createModalRoot('onboarding')
  document.body.append(modal)
  let step = 0

  // Looked up at each call, because every step has other controls. The first match in page order
  // wins: the code input on the organiser step, the "Next" button on the welcome step, which has
  // no input.
  const firstControl = () => modal.querySelector<HTMLElement>('.mw-input, .mw-btn--primary')
  const controller = createModalController(modal, {
    closeOnOverlayClick: false,
    initialFocus: firstControl,
    // Each opening builds its own element, so closing has to take it off the page.
    onClose: () => modal.remove(),
  })

  // Does not check the range; its callers keep it. "Back" is drawn only above step 0, and `next`
  // moves on only below `LAST`.
  function go(to: number) {
    step = to
    redraw(modal, renderDialog(step, options))
    // Brings the chosen option into view where the step has one, and does nothing elsewhere.
    modal.querySelector('label:has(:checked)')?.scrollIntoView({ block: 'nearest' })
    firstControl()?.focus()
  }

  // Closes only after completion went through: a rejection leaves the dialog open, so that the
  // user can try again.
  async function finish() {
    await onboardingService.complete()
    controller.close('finish')
  }

  // The keys must equal the `data-form` values in the markup: "next" from the dialog, the other
  // two from the security step.
  const actions = {
    async next({ organizerCode, organizerName }) {
      // An emptied field is an empty string, not undefined, and is saved as such. Saving is
      // awaited, so a failure keeps the user on this step.
      if (organizerCode !== undefined) await settingsService.setMany({ organizerCode, organizerName })
      if (step === LAST) await finish()
      else go(step + 1)
    },
    async createOwner({ user, name, password }) {
      // Not again, when only finishing has failed.
      if (awaitsOwner(options)) await authService.setupFirstUser({ user, name, password })
      await finish()
    },
    async openAccess() {
      await authService.disableAuthentication()
      await finish()
    },
  } satisfies Record<string, (typed: Typed) => Promise<void>>

  on(modal, 'submit', 'form', (form: HTMLFormElement, event) => {
    // Otherwise the browser would send the form itself and leave the page.
    event.preventDefault()
    submit(form, actions[form.dataset.form as keyof typeof actions], i18n)
  })
  // Goes past `submit`, so what was typed on the step being left is not saved.
  on(modal, 'click', '[data-role=back]', () => go(step - 1))
  // Seen at once, it needs no notice, which would cover the buttons.
  on(modal, 'change', '[name=theme]', ({ value }) => settingsService.setMany({ theme: value }))
  bindSecrets(modal)

  // Draws before opening, so that the controller finds a control for its initial focus.
  go(0)
  controller.open()
  await onboardingService.markShown({
    label: i18n.t('onboarding.title', 'Get Marwen ready'),
    shownIn: document.body,
  })
  if (force) await onboardingService.replay()
}

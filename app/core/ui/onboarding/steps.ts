/*
 * Holds the content of the onboarding dialog: an ordered list of steps, each with a label and a
 * function from context to markup. Most build on `question`, either directly or through
 * `statement`, which adds a picture. Settings and sign-in state are read at each drawing, so a
 * step shows what is saved by then. Nothing is written here: inputs and forms carry names by which
 * the dialog's handlers find what to do.
 */
import readyIcon from 'lucide-static/icons/circle-check.svg?raw'
import type { Runtime } from '../../config'
import type { I18n, Translate } from '../../i18n/i18n'
import { form, loginField, nameField, passwordField } from '../account-form/account-form'
import { type Html, html } from '../html'
import { icon } from '../icons/icons'
import { renderBrandMark } from '../layout/brand-mark'
import type { Services } from '../services'
import { renderThemePicker } from '../theme/theme-picker'

export interface OnboardingContext {
  i18n: I18n
  settingsService: Pick<Services['settingsService'], 'getSettings' | 'setMany'>
  /**
   * The steps read only `getState`; the other two are called by the dialog when a form of the
   * security step is submitted.
   */
  authService: Pick<Services['authService'], 'getState' | 'setupFirstUser' | 'disableAuthentication'>
  runtime: Runtime
}

/** What a step is about. Screen readers say it when the step appears. */
const question = (title: string, hint: string, eyebrow = '') => html`
  <div aria-live="polite">
    ${eyebrow && html`<p class="mw-eyebrow">${eyebrow}</p>`}
    <h3 class="mw-page__title">${title}</h3>
    <p class="mw-page__subtitle">${hint}</p>
  </div>`

/** A step that asks for nothing. */
const statement = (picture: Html, title: string, text: string) => html`
  <div class="onboarding__statement">${picture}${question(title, text)}</div>`

/**
 * The text counts the steps, this one included, so it and its translations have to follow when
 * `STEPS` grows or shrinks.
 */
const welcome = ({ i18n: { t } }: OnboardingContext) =>
  statement(
    renderBrandMark(),
    t('onboarding.welcome.title', 'Welcome to Marwen'),
    t(
      'onboarding.welcome.text',
      'Marwen runs your tournaments: registrations, field, scores and results. Four short steps get it ready.',
    ),
  )

/**
 * Brings inputs but no form: the dialog's "next" form encloses them, and its action saves them by
 * these names.
 */
function organizer({ i18n: { t }, settingsService }: OnboardingContext) {
  // Coming back to this step shows the saved values, not what was typed and left unsaved.
  const { organizerCode, organizerName } = settingsService.getSettings()
  return html`
    ${question(
      t('onboarding.organizer.title', 'Which club organises?'),
      t(
        'onboarding.organizer.hint',
        'The code and the name of the club that organises your tournaments. They are needed to send in the results.',
      ),
      t('onboarding.organizer.eyebrow', 'Organiser'),
    )}
    <label class="mw-field">
      <span class="mw-field__label">${t('settings.preferences.organizerCode', 'Organiser code')}</span>
      <input class="mw-input" name="organizerCode" value="${organizerCode}" autocomplete="off" spellcheck="false">
    </label>
    <label class="mw-field">
      <span class="mw-field__label">${t('settings.preferences.organizerName', 'Organiser name')}</span>
      <input class="mw-input" name="organizerName" value="${organizerName}" autocomplete="organization">
    </label>`
}

/**
 * A choice is saved as soon as it changes, by the dialog's listener for fields named "theme".
 * "Next" has nothing to save here.
 */
const theme = ({ i18n, settingsService }: OnboardingContext) => html`
  ${question(
    i18n.t('onboarding.theme.title', 'Choose a theme'),
    i18n.t('onboarding.theme.hint', 'It shows at once. You can change it at any time in the settings.'),
    i18n.t('onboarding.theme.eyebrow', 'Appearance'),
  )}
  ${renderThemePicker(settingsService.getSettings().theme, i18n)}`

/** The web edition needs somebody who owns it, or the word that everybody may do everything. */
export const awaitsOwner = ({ runtime, authService }: OnboardingContext) =>
  runtime === 'web' && authService.getState().setupRequired

/**
 * Has three outcomes: nothing to do on the desktop, nothing left to do where access is set up,
 * else two forms of which one must be sent.
 */
function security(context: OnboardingContext) {
  const { t } = context.i18n
  const title = t('onboarding.security.title', 'Security and accounts')
  // Has to come before the owner check: `awaitsOwner` is false on the desktop too, which would
  // then be told that access is already set up.
  if (context.runtime === 'desktop') {
    return statement(
      icon(readyIcon),
      title,
      t(
        'onboarding.security.desktopHint',
        'Marwen runs on this computer alone: there is no account to create. You can finish.',
      ),
    )
  }
  if (!awaitsOwner(context)) {
    return statement(
      icon(readyIcon),
      title,
      t('onboarding.security.alreadyConfigured', 'Access to this installation is already set up. Nothing to do here.'),
    )
  }
  // Each form finishes the onboarding by itself. The first argument of `form` is the name of the
  // dialog's action: "createOwner" saves an account, "openAccess" turns authentication off.
  return html`
    ${question(
      title,
      t('onboarding.security.webHint', 'Create the first administrator account, or go on without authentication.'),
    )}
    ${form(
      'createOwner',
      html`
        <div class="mw-fields">
          ${loginField(t('login.login', 'Login'), html`autocomplete="username" maxlength="16"`)}
          ${nameField(t)}
        </div>
        ${passwordField(t, 'new-password')}`,
      t('onboarding.security.create', 'Create the administrator account'),
    )}
    <hr>
    ${form(
      'openAccess',
      html`<p class="mw-muted">${t('login.setup.disableHint', 'Without authentication, anyone who reaches this address can change everything.')}</p>`,
      t('login.setup.disable', 'Do not enable authentication'),
      'secondary',
    )}`
}

/**
 * Labels get the translator alone, since the dialog draws all of them at every step, while only
 * the current step is rendered.
 */
export interface Step {
  label: (t: Translate) => string
  render: (context: OnboardingContext) => Html
}

/**
 * The position is the step number, so the order here is the order on screen. Security has to stay
 * last: the dialog looks for a step with its own forms only there, and elsewhere would put them
 * inside its "next" form.
 */
export const STEPS: Step[] = [
  { label: (t) => t('onboarding.steps.welcome', 'Welcome'), render: welcome },
  { label: (t) => t('onboarding.steps.organizer', 'Organiser'), render: organizer },
  { label: (t) => t('onboarding.steps.theme', 'Theme'), render: theme },
  { label: (t) => t('onboarding.steps.security', 'Security'), render: security },
]

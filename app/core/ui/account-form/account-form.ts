import eyeIcon from 'lucide-static/icons/eye.svg?raw'
import { isCoded } from '../../errors'
import { failureText } from '../../i18n/failures'
import type { I18n, Translate } from '../../i18n/i18n'
import { inTime } from '../../in-time'
import { find, on } from '../dom'
import { type Html, html } from '../html'
import { icon } from '../icons/icons'

/** What is typed in the forms; each has some of these fields. */
export type Values = Record<'user' | 'name' | 'password' | 'confirmation' | 'recoveryReset', string>

/** Longer than the server holds back somebody who has mistyped. */
const PATIENCE_MILLISECONDS = 30_000
const SHORTEST_PASSWORD = 8

/** A login, an address or a code: nothing that a phone should correct. */
const VERBATIM = html`autocapitalize="none" autocorrect="off" spellcheck="false"`

const labelled = (label: string, input: Html, hint = '') => html`
  <label class="mw-field">
    <span class="mw-field__label">${label}</span>
    ${input}
    ${hint && html`<span class="mw-field__hint">${hint}</span>`}
  </label>`

export const loginField = (label: string, attributes = html`autocomplete="username"`) =>
  labelled(label, html`<input class="mw-input" name="user" required ${VERBATIM} ${attributes}>`)

export const nameField = (t: Translate) =>
  labelled(
    t('login.name', 'Display name'),
    html`<input class="mw-input" name="name" autocomplete="name">`,
    t('login.nameHint', 'Optional'),
  )

export const resetValueField = (t: Translate) =>
  labelled(
    t('login.recovery.reset.value', 'Reset value'),
    html`<input class="mw-input" name="recoveryReset" required autocomplete="off" ${VERBATIM}>`,
    t('login.recovery.reset.valueHint', 'It stands in the configuration of the server.'),
  )

/** Cold hands mistype: what stands in the field can be looked at. */
const secretField = (t: Translate, name: string, label: string, autocomplete: string, hint?: string) => {
  const reveal = t('login.showPassword', 'Show the password')
  return html`
    <div class="mw-secret">
      ${labelled(label, html`<input class="mw-input" type="password" name="${name}" required autocomplete="${autocomplete}">`, hint)}
      <button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-role="reveal" aria-pressed="false" aria-label="${reveal}" title="${reveal}">${icon(eyeIcon)}</button>
    </div>`
}

export const passwordField = (t: Translate, autocomplete = 'current-password') =>
  secretField(t, 'password', t('login.password', 'Password'), autocomplete)

export const newPasswordFields = (t: Translate) => html`
  ${secretField(t, 'password', t('login.password', 'Password'), 'new-password', t('login.recovery.tooShort', 'At least 8 characters.'))}
  ${secretField(t, 'confirmation', t('login.recovery.passwordConfirm', 'Confirm the password'), 'new-password')}`

/** A form whose failures stand above its button, where room is kept for them. */
export const form = (name: string, fields: Html, submit: string, look = 'primary') => html`
  <form class="mw-form" data-form="${name}">
    ${fields}
    <p class="mw-field__error mw-form__problem" role="alert" data-role="problem"></p>
    <button class="mw-btn mw-btn--${look}">${submit}</button>
  </form>`

/** The new password; one that is too short or was typed in two ways is refused before anybody is asked. */
export function checkedPassword({ password, confirmation }: Values, t: Translate) {
  if (password.length < SHORTEST_PASSWORD) throw new Error(t('login.recovery.tooShort', 'At least 8 characters.'))
  if (password !== confirmation) throw new Error(t('login.recovery.mismatch', 'The two passwords do not match.'))
  return password
}

/** Does what a form asks for. What went wrong stands in the form, and what was typed stays. */
export async function submit<Typed = Values>(
  element: HTMLFormElement,
  work: (values: Typed) => Promise<unknown>,
  i18n: I18n,
) {
  const button = element.querySelector<HTMLButtonElement>('button:not([type])')!
  const problem = find(element, 'problem')
  button.ariaBusy = 'true'
  problem.textContent = ''
  try {
    await inTime(work(Object.fromEntries(new FormData(element)) as Typed), PATIENCE_MILLISECONDS, '')
  } catch (error) {
    problem.textContent = failureText(error, i18n)
    // On a phone, the last field may stand at the edge.
    button.scrollIntoView({ block: 'nearest' })
    if (isCoded(error, 'LOGIN_FAILED')) element.querySelector<HTMLInputElement>('[name=password]')!.select()
  } finally {
    button.ariaBusy = null
  }
}

/** Lets the buttons in the password fields show what was typed. */
export const bindSecrets = (root: HTMLElement) =>
  on(root, 'click', '[data-role=reveal]', (button: HTMLElement) => {
    const isShown = button.ariaPressed === 'true'
    button.ariaPressed = String(!isShown)
    button.parentElement!.querySelector('input')!.type = isShown ? 'password' : 'text'
  })

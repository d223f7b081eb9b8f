/*
 * Turns the state of the database setup into markup and keeps nothing between calls. renderWizard
 * chooses by phase between the offer of a detected installation, the connection form and the
 * closing message. What a user does leaves through the markup: data-action names on buttons, named
 * inputs and the submit of the form. Whoever handles these has to change the WizardState and
 * render again. The inputs take their values from state.form, so typed text belongs there before
 * the next render.
 */
import type { Translator } from '../../i18n/i18n'
import type { DatabaseState, DetectedIanseo } from '../../server-setup'
import { gateCard, notice } from '../gate/gate'
import { type Html, html } from '../html'
import { connectionLabels, describeDatabase } from './connection'

/**
 * The phase 'detect' needs a `detected` that is not null, since renderWizard reads it there
 * without a check. In 'form' it may be null: then there is neither a way back nor a hint at the
 * password. In 'done' nothing but the phase is read.
 */
export interface WizardState {
  phase: 'detect' | 'form' | 'done'
  detected: DetectedIanseo | null
  form: { host: string; port: number; dbName: string; user: string; pass: string }
  /** What the database of the form holds, once it was looked at. */
  found: DatabaseState | null
  problem: { text: string; detail?: string } | null
  working: boolean
}

/** Names and passwords are taken as they are typed. */
const VERBATIM = html`autocomplete="off" autocapitalize="none" autocorrect="off" spellcheck="false"`

/**
 * The explicit type matters for 'back', which stands inside the form: without it, a click would
 * submit the form.
 */
const button = (action: string, label: string) =>
  html`<button class="gate__button" type="button" data-action="${action}">${label}</button>`

/**
 * Gives null while there is no problem, and the templates take that in place of a notice.
 */
const problemOf = ({ problem }: WizardState) =>
  problem && notice('danger', html`${problem.text}<small>${problem.detail}</small>`)

const offer = ({ ianseoRoot, host, dbName, user }: DetectedIanseo, { t }: Translator) => html`
  <div class="gate__notice">
    ${t('setup.detect.found', 'An Ianseo installation was detected at:')} ${ianseoRoot}
    <dl class="gate__facts">
      <dt>${t('setup.field.host', 'Host')}</dt><dd>${host}</dd>
      <dt>${t('setup.field.dbName', 'Database name')}</dt><dd>${dbName}</dd>
      <dt>${t('setup.field.user', 'Database user')}</dt><dd>${user}</dd>
    </dl>
  </div>
  <div class="gate__actions">
    <button class="gate__button gate__button--primary" type="button" data-action="useDetected">${t('setup.detect.use', 'Use this database')}</button>
    ${button('typeIn', t('setup.detect.manual', 'Configure manually'))}
  </div>`

function fields({ form, detected }: WizardState, i18n: Translator) {
  const { t } = i18n
  const labels = connectionLabels(i18n)
  // The label wraps its input, which ties the two together without ids. A hint that is null or
  // undefined leaves no span behind.
  const field = (label: string, input: Html, hint?: string | null) => html`
    <label class="gate__field">${label}${input}${hint && html`<span class="gate__note">${hint}</span>`}</label>`
  // One name serves as key of `form` and as name of the input, so what is read back from the
  // inputs fits the state. Port and password have inputs of their own without `required`, so the
  // browser lets both stay empty.
  const text = (name: 'host' | 'dbName' | 'user', placeholder = '') =>
    html`<input class="gate__input" name="${name}" value="${form[name]}" placeholder="${placeholder}" required ${VERBATIM}>`
  return html`
    <div class="gate__fields">
      ${field(labels.host, text('host', 'localhost'))}
      ${field(labels.port, html`<input class="gate__input" name="port" type="number" min="1" max="65535" value="${form.port}" placeholder="3306">`)}
      ${field(labels.dbName, text('dbName'), t('setup.field.dbNameHint', 'An existing one: empty, or Ianseo’s own.'))}
      ${field(labels.user, text('user'))}
      ${field(
        labels.pass,
        html`<input class="gate__input" name="pass" type="password" value="${form.pass}" ${VERBATIM}>`,
        detected && t('setup.field.passHint', 'Leave it empty to use the one that Ianseo has.'),
      )}
    </div>`
}

function finding(state: DatabaseState, i18n: Translator) {
  const { tone, text } = describeDatabase(state, i18n)
  return notice(tone, text)
}

/**
 * Names the submit button after what the last look at the database found. `seeded` is asked before
 * `empty`; without a finding, or with one that is neither, the button offers the test. So `found`
 * = null gives 'Test connection', and an empty database then gives 'Initialize database'.
 */
function nextStep({ found }: WizardState, { t }: Translator) {
  if (found?.seeded) return t('setup.action.useExisting', 'Use this database')
  if (found?.empty) return t('setup.action.seed', 'Initialize database')
  return t('setup.action.test', 'Test connection')
}

/** The place of the answer stays when it is empty, so that the button behind it keeps the focus. */
const databaseForm = (state: WizardState, i18n: Translator) => html`
  <form class="gate__form">
    ${fields(state, i18n)}
    <div class="gate__answer">${problemOf(state)}${state.found && finding(state.found, i18n)}</div>
    <div class="gate__actions">
      <button class="gate__button gate__button--primary" ${state.working && html`aria-busy="true"`}>${nextStep(state, i18n)}</button>
      ${state.detected && button('back', i18n.t('setup.action.back', 'Back'))}
    </div>
  </form>`

/**
 * Stands below the card as long as a database is still to be chosen; the phase 'done' returns
 * before it.
 */
const trial = ({ t }: Translator) => html`
  <p class="gate__note">
    ${t('setup.trial.hint', 'No database server at hand?')}
    <button class="gate__link" type="button" data-action="tryOut">${t('setup.trial.start', 'Try Marwen without one')}</button>
  </p>`

export function renderWizard(state: WizardState, i18n: Translator): Html {
  const { t } = i18n
  if (state.phase === 'done') {
    return gateCard(html`
      <h1 class="gate__title">${t('setup.done.title', 'Database ready')}</h1>
      ${notice('success', t('setup.done.body', 'Marwen is now connected to its database. Loading the application…'))}`)
  }
  return html`
    ${gateCard(html`
      <h1 class="gate__title">${t('setup.title', 'Database setup')}</h1>
      <p>${t('setup.sub', 'Before Marwen can start, it needs to know which database to use. This only happens once.')}</p>
      ${state.phase === 'detect' ? html`${offer(state.detected!, i18n)}${problemOf(state)}` : databaseForm(state, i18n)}`)}
    ${trial(i18n)}`
}

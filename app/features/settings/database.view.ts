/*
 * Shows the server's MariaDB connection, tests and changes it, and exports or replaces the whole
 * database. The view model from createDatabaseViewModel does the requests; this code adds the
 * form, the feedback and the work in progress, which render reads and bind changes. Saving runs
 * through move, which tests the target, asks for confirmation where needed and falls back to a
 * sign-in there. Only when that answers true is the change announced and the application started
 * anew. Importing asks first as well, and starts anew in the same way.
 */
import downloadIcon from 'lucide-static/icons/download.svg?raw'
import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import uploadIcon from 'lucide-static/icons/upload.svg?raw'
import { failureText } from '../../core/i18n/failures'
import type { DatabaseState } from '../../core/server-setup'
import { on, redraw } from '../../core/ui/dom'
import { problemsOf } from '../../core/ui/form/check-fields'
import { numberField, textField } from '../../core/ui/form/fields'
import { bindForm, createForm, type Form, fieldErrors, submitButton, submitProblem } from '../../core/ui/form/form'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import type { ServiceLocator } from '../../core/ui/services'
import { connectionLabels, describeDatabase } from '../../core/ui/setup/connection'
import { type Connection, createDatabaseViewModel, type DatabaseViewModel } from './database.vm'
import { facts, paneHeader } from './pane-parts'

/**
 * Adds to the shared database view model what only this pane needs: the form and what is shown
 * about its latest action.
 */
interface ViewModel extends DatabaseViewModel {
  form: Form<Connection>
  /** What the last test has found, or what came of the last attempt. */
  feedback: { tone: 'success' | 'warning' | 'danger'; text: string } | null
  /**
   * The action under way, undefined at rest. It marks the button concerned as busy, and an import
   * also disables the transfer controls.
   */
  work?: 'test' | 'import' | 'export'
}

/**
 * The form starts with the connection from the view model. feedback starts as null, so no message
 * shows before something was tried.
 */
export async function createViewModel(locator: ServiceLocator): Promise<ViewModel> {
  const vm = await createDatabaseViewModel(locator)
  const form = createForm({ id: 'database', i18n: vm.i18n, values: vm.connection })
  return { ...vm, form, feedback: null }
}

function renderCurrent({ i18n, current }: ViewModel) {
  const { t } = i18n
  const labels = connectionLabels(i18n)
  const { configured, trial, host, port, dbName, user, connected, state } = current
  // The number of tables is added only while connected, since there is no state to count from
  // otherwise. The conditional spread keeps the row out altogether, rather than showing it empty.
  const rows = [
    [labels.host, host],
    [labels.port, port],
    [labels.dbName, dbName],
    [labels.user, user],
    [
      t('settings.database.status', 'Status'),
      connected
        ? html`<span class="mw-pill mw-pill--success">${t('settings.database.connected', 'Connected')}</span>`
        : html`<span class="mw-pill mw-pill--danger">${t('settings.database.disconnected', 'Cannot connect')}</span>`,
    ],
    ...(connected ? [[t('settings.database.tables', 'Tables'), state?.tableCount] as const] : []),
  ] as const
  // The trial is asked about first, so its notice shows whether or not a connection is configured.
  // The rows appear only for a configured connection that is no trial.
  return html`
    <section class="mw-card">
      <h3 class="mw-card__title">${t('settings.database.currentTitle', 'Current connection')}</h3>
      ${
        trial
          ? html`<p class="mw-alert mw-alert--info">${t('settings.database.trial', 'Marwen runs on a trial file on the server. For a real competition, connect it to a MariaDB database.')}</p>`
          : configured
            ? facts(rows)
            : html`<p>${t('settings.database.notConfigured', 'No database connection is configured yet.')}</p>`
      }
    </section>`
}

function renderForm(vm: ViewModel) {
  const { i18n, form, feedback, work } = vm
  const { t } = i18n
  const labels = connectionLabels(i18n)
  // Keeps the browser from completing, capitalising or spell-checking names that have to reach the
  // server exactly as typed.
  const verbatim = html`autocomplete="off" autocapitalize="none" spellcheck="false"`
  // Judged by the typed values, not the current connection, so the hint under the password changes
  // when the form points elsewhere. An empty password is enough only while this is true.
  const isKnown = vm.knowsPassword(form.values)
  // With sign-in off the save button is left out, but the test stays available. The feedback
  // element is there even when empty, because a status region announces text that is put into it
  // later.
  return html`
    <section class="mw-card">
      <h3 class="mw-card__title">${t('settings.database.editTitle', 'Edit connection')}</h3>
      <form class="mw-stack" data-form="database" novalidate autocomplete="off">
        <div class="mw-fields">
          ${textField(form, 'host', labels.host, { required: true, attributes: html`placeholder="localhost" ${verbatim}` })}
          ${numberField(form, 'port', labels.port, { min: 1, max: 65535 })}
          ${textField(form, 'dbName', labels.dbName, { required: true, attributes: verbatim })}
          ${textField(form, 'user', labels.user, { required: true, attributes: verbatim })}
          ${textField(form, 'pass', labels.pass, {
            type: 'password',
            hint: isKnown
              ? t('settings.database.field.passPlaceholder', 'Leave empty to keep the current password')
              : t('settings.database.field.passNeeded', 'The stored one goes to no other host, port or user.'),
            attributes: html`autocomplete="new-password"`,
          })}
        </div>
        <div role="status" data-role="database-connection-feedback">
          ${feedback && html`<p class="mw-alert mw-alert--${feedback.tone}">${feedback.text}</p>`}
        </div>
        ${submitProblem(form)}
        <div class="mw-row">
          <button class="mw-btn mw-btn--secondary" type="button" data-role="database-test" ${work === 'test' && html`aria-busy="true"`}>${t('settings.database.actions.test', 'Test connection')}</button>
          ${!vm.needsSignIn && submitButton(form, t('settings.database.actions.save', 'Save connection'))}
        </div>
      </form>
    </section>`
}

function renderTransfer({ i18n: { t }, needsSignIn, work }: ViewModel) {
  // Covers both controls: without sign-in neither may be used, and during an import neither may be
  // started again.
  const off = (needsSignIn || work === 'import') && html`disabled`
  // A label cannot be disabled, so the input inside it carries disabled and the label tells its
  // state through ARIA attributes.
  return html`
    <section class="mw-card">
      <h3 class="mw-card__title">${t('settings.database.exportTitle', 'Export / import the entire database')}</h3>
      <p class="mw-muted">${t('settings.database.exportHint', 'Downloads or replaces the whole database (schema and data), not a single tournament. This is separate from the backups of tournaments — importing replaces every table.')}</p>
      <div class="mw-row">
        <button class="mw-btn mw-btn--secondary" type="button" data-role="database-export" ${off}>${icon(downloadIcon)}${t('settings.database.actions.export', 'Download full export')}</button>
        <label class="mw-btn mw-btn--danger" ${work === 'import' && html`aria-busy="true"`} ${needsSignIn && html`aria-disabled="true"`}>
          <input class="mw-visually-hidden" type="file" accept=".sql,application/sql,text/plain" data-role="database-import-input" ${off}>
          ${icon(uploadIcon)}${t('settings.database.actions.import', 'Import and replace database')}
        </label>
      </div>
    </section>`
}

/**
 * The transfer card is missing during a trial. The warning links to the sign-in settings, where
 * the lock on changing, exporting and importing can be lifted.
 */
export const render = (vm: ViewModel): Html => {
  const { t } = vm.i18n
  return html`
    ${paneHeader(
      t('settings.database.title', 'MariaDB connection'),
      t('settings.database.subtitle', 'Review or change how marwen connects to its database.'),
    )}
    ${
      vm.needsSignIn &&
      html`
        <p class="mw-alert mw-alert--warning">
          ${icon(warningIcon)}${t('settings.database.needsSignIn', 'Sign-in is off, so that nobody can show to be an administrator. Turn it on to change the connection, to export or to import.')}
          <a class="mw-btn mw-btn--secondary mw-btn--small" href="#/settings?section=ianseoAuth">${t('settings.nav.ianseoAuth', 'Sign-in')}</a>
        </p>`
    }
    ${renderCurrent(vm)}
    ${renderForm(vm)}
    ${!vm.current.trial && renderTransfer(vm)}`
}

/** Whoever moves the server moves everybody who works on it. */
function askToMove({ i18n, current }: ViewModel, { dbName }: Connection, { empty }: DatabaseState) {
  // Builds one question from two facts: where the tournaments stay behind, and whether the target
  // still has to be filled. An empty target adds a second sentence and changes the button to
  // “Initialize and connect”.
  const { t } = i18n
  const consequence = current.trial
    ? t(
        'settings.database.moveFromTrial',
        { to: dbName },
        'From now on, all work on “{to}”. The tournaments of the trial stay behind in its file: export those that you need first.',
      )
    : t(
        'settings.database.moveMessage',
        { from: current.dbName, to: dbName },
        'From now on, all work on “{to}”. The tournaments of “{from}” stay there.',
      )
  const preparation = t(
    'settings.database.seedConfirm.message',
    'This database is empty. marwen will initialize it with the standard Ianseo schema before connecting to it.',
  )
  return openConfirmDialog({
    i18n,
    danger: true,
    title: t('settings.database.moveTitle', 'Move everybody to another database?'),
    message: empty ? `${consequence} ${preparation}` : consequence,
    confirmLabel: empty
      ? t('settings.database.seedConfirm.confirm', 'Initialize and connect')
      : t('settings.database.moveConfirm', 'Move'),
  })
}

/** Who goes on as whom there; answers whether the server has moved. */
async function signInThere(vm: ViewModel, connection: Connection): Promise<boolean> {
  const { t } = vm.i18n
  // Opened by move after a first change without credentials was turned down. The same connection
  // is tried again, now with an administrator of the target database.
  const isMoved = await openFormDialog({
    i18n: vm.i18n,
    title: t('settings.database.there.title', 'Sign in to the other database'),
    values: { login: '', password: '' },
    fields: (form) => html`
      <p>${t('settings.database.there.message', 'It has administrators of its own. Sign in as one of them: you go on as that one.')}</p>
      ${textField(form, 'login', t('login.login', 'Login'), { required: true, attributes: html`autocapitalize="none" spellcheck="false"` })}
      ${textField(form, 'password', t('login.password', 'Password'), { type: 'password', required: true })}`,
    saveLabel: t('settings.database.moveConfirm', 'Move'),
    // A refusal is thrown as an error of the password field, so it shows beside the input and the
    // login can be corrected. Other failures of the change pass through unaltered.
    async save(administrator) {
      if (await vm.change(connection, administrator)) return true
      throw fieldErrors({
        password: t('settings.auth.unknownAdministrator', 'No administrator has this login and password.'),
      })
    },
  })
  // Anything but true, as when the dialog is closed without saving, counts as not moved.
  return isMoved === true
}

/** Moves the server, with all that has to be asked on the way; answers whether it has moved. */
async function move(vm: ViewModel, connection: Connection): Promise<boolean> {
  const { t } = vm.i18n
  // Tested before any question is asked, so the dialogs can speak of the actual target. If the
  // test itself rejects, nothing has been changed yet.
  const state = await vm.test(connection)
  vm.feedback = null
  // Holds tables, but not the expected ones: neither ready for use nor free to be initialized. For
  // an empty target, with seeded false and empty true, this is false and the move goes on.
  if (!state.seeded && !state.empty) {
    vm.feedback = describeDatabase(state, vm.i18n)
    return false
  }
  // A filled database that counts as the current one needs no question, as nobody is moved by it.
  // An empty one is always asked about, because it will be initialized.
  const isOther = state.empty || !vm.isSame(connection)
  if (isOther && !(await askToMove(vm, connection, state))) {
    const text = t('settings.database.seedConfirm.cancelled', 'Not initialized — connection unchanged.')
    // The text speaks of initializing, so it is shown only for an empty target. Cancelling a move
    // to a filled one leaves no message.
    if (state.empty) vm.feedback = { tone: 'warning', text }
    return false
  }
  // Seeding is allowed only for an empty target, and that point is reached only after the question
  // above was confirmed.
  const isMoved = await vm.change(connection, { confirmSeed: state.empty })
  // A falsy answer is no failure yet: it leads to the sign-in, whose outcome then decides.
  return isMoved || signInThere(vm, connection)
}

/**
 * Besides the usual confirmation, the translated word has to be typed, because an import replaces
 * all tables and not just one tournament.
 */
const askToReplace = ({ i18n }: ViewModel) =>
  openConfirmDialog({
    i18n,
    danger: true,
    title: i18n.t('settings.database.import.title', 'Replace the entire database?'),
    message: i18n.t(
      'settings.database.import.message',
      'This will drop and replace every table in the current database with the content of the uploaded file. A safety export of the current database is taken automatically first, but this action is otherwise irreversible.',
    ),
    confirmLabel: i18n.t('settings.database.import.confirm', 'Replace database'),
    requireText: i18n.t('settings.database.import.confirmWord', 'REPLACE'),
  })

/**
 * Listeners sit on the pane, so they keep working after draw has replaced its contents.
 */
export function bind(pane: HTMLElement, vm: ViewModel) {
  const { i18n, form, toastService } = vm
  const { t } = i18n
  const draw = () => redraw(pane, render(vm))

  // Wraps an action in its busy state. It draws once before the work, so the button shows as busy,
  // and once after it.
  async function working(work: ViewModel['work'], run: () => Promise<unknown>) {
    vm.work = work
    draw()
    try {
      await run()
    } catch (error) {
      // A failed test belongs beside the form that was tested, so it goes into the feedback; a
      // failed import or export is told in a toast.
      if (work === 'test') vm.feedback = { tone: 'danger', text: failureText(error, i18n) }
      else toastService.error(error as Error)
    }
    // Reached after a failure too, since the catch above swallows it. Without this the button
    // would stay busy.
    vm.work = undefined
    draw()
  }

  bindForm(pane, form, {
    draw,
    change() {
      // What was found belongs to the database that was typed before.
      vm.feedback = null
    },
    // False means cancelled or refused, and move has left any explanation in vm.feedback. The
    // application starts anew only after a real move.
    async save(connection) {
      if (!(await move(vm, connection))) return
      toastService.success(t('settings.database.feedback.saved', 'Database connection updated.'))
      vm.startAnew()
    },
  })

  on(pane, 'click', '[data-role=database-test]', async (button) => {
    // This button does not submit the form, so the check that goes with submitting has to be done
    // here.
    form.errors = problemsOf(button.closest('form')!, i18n)
    // With problems in the fields, they are drawn and no request is sent.
    if (Object.keys(form.errors).length) return draw()
    await working('test', async () => {
      vm.feedback = describeDatabase(await vm.test(form.values), i18n)
    })
  })
  on(pane, 'click', '[data-role=database-export]', () => working('export', vm.exportAll))
  on(pane, 'change', '[data-role=database-import-input]', async (field) => {
    // Taken out before the field is cleared, which empties its list. Clearing lets the same file
    // be chosen again, for instance after the question was cancelled.
    const [file] = field.files!
    field.value = ''
    // The question comes before the busy state, so cancelling leaves the pane as it was.
    if (!file || !(await askToReplace(vm))) return
    await working('import', async () => {
      await vm.importAll(file)
      toastService.success(
        t(
          'settings.database.feedback.imported',
          'Database imported. A safety export of the previous database was saved on the server.',
        ),
      )
      // Comes last, once the import has succeeded; if importAll rejects, neither the message nor
      // the new start happens.
      vm.startAnew()
    })
  })
}

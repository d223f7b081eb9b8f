/*
 * Imports a federation's list of archers from a modal dialog. One state object decides what is
 * seen: the choice of file and country, the progress, or the result; a failure leads back to the
 * choice. `run` performs the import while `watch` asks beside it how far it has come, and both
 * change the state through `show`. Closing the dialog removes its root from the document, after
 * which nothing is drawn any more and a toast tells the outcome.
 */
import { DEFAULT_COUNTRY } from '../../core/engine/archers/archer'
import type { ImportedLicenceList, ListProgress } from '../../core/engine/archers/archer-files.operations'
import { desktopList, webList } from '../../core/engine/archers/licence-list'
import { messageOf } from '../../core/errors'
import { contentOf } from '../../core/files'
import { isLost } from '../../core/http/save-failures'
import { failureText } from '../../core/i18n/failures'
import { find, on, redraw } from '../../core/ui/dom'
import { dropZone } from '../../core/ui/form/drop-zone'
import { type Html, html } from '../../core/ui/html'
import { renderFrame } from '../../core/ui/modal/frame'
import { createModalController, createModalRoot } from '../../core/ui/modal/modal'
import { progress } from '../../core/ui/progress'
import type { ArchersViewModel } from './archers.vm'

const ASKING_MILLISECONDS = 400

/**
 * In `render`, `done` goes before `work`, and `work` before the choice of a file. `work` also says
 * that an import is running: it keeps `watch` going and holds back a second start.
 */
interface Import {
  iocCode: string
  file?: File
  /** What is being done, as long as it goes on. */
  work?: ListProgress
  done?: ImportedLicenceList
  failure?: unknown
}

/** What either edition says of a file in which it finds no list. */
const UNREADABLE = [desktopList, webList].flatMap(({ refusals }) => Object.values(refusals))

/**
 * Failures are told apart by the wording of their message. If that wording changes where they are
 * thrown, the user gets the general text of `failureText` instead.
 */
function reasonOf(failure: unknown, i18n: ArchersViewModel['i18n']) {
  const message = messageOf(failure)
  if (UNREADABLE.includes(message)) {
    return i18n.t('archers.import.unreadable', 'This is not a federation’s list of archers, or it is damaged.')
  }
  if (message.includes('incomplete row')) {
    return i18n.t('archers.import.incomplete', 'An archer of this list has no licence or no name. Ask for a new list.')
  }
  if (message.startsWith('No archer entry')) return i18n.t('archers.import.empty', 'There are no archers in this file.')
  return failureText(failure, i18n)
}

/**
 * Replaces a country's archers by those of a federation's list. An import that was begun goes on when its user leaves the
 * dialog; a notice then tells how it ended.
 */
export function openImport({ i18n, archersService, toastService }: ArchersViewModel, imported: () => unknown) {
  const { t, getLocale } = i18n
  const state: Import = { iocCode: DEFAULT_COUNTRY }
  // Groups digits as the user's language does: 12345 becomes 12,345 in English.
  const written = (count: number) => new Intl.NumberFormat(getLocale()).format(count)

  const root = createModalRoot('mw-import')
  root.innerHTML = renderFrame(
    {
      i18n,
      id: 'archers-import',
      title: t('archers.import.title', 'Import federation file'),
      help: {
        label: t('archers.import.help.aria', 'Help'),
        title: t('archers.import.help.title', 'The list of the federation'),
        text: t(
          'archers.import.help.text',
          'All archers who hold a licence, with their clubs. Whoever registers one of them types a name or a number, and the rest is filled in. Nobody is registered by this import.',
        ),
      },
    },
    html`<form class="mw-modal__form" data-role="form" novalidate></form>`,
  ).toString()
  document.body.append(root)

  /** What to say of a failure, and why. Where the answer was lost, the list may have been imported all the same. */
  const failureOf = (failure: unknown): [string, string?] => {
    // The headline comes first and the explanation second. The dialog takes this pair apart, and
    // the toast receives it as its arguments.
    const reason = reasonOf(failure, i18n)
    return isLost(failure) ? [reason] : [t('archers.import.failed', 'Nothing was imported.'), reason]
  }

  const summaryOf = ({ insertedCount }: ImportedLicenceList) =>
    t('archers.feedback.importSuccess', { count: written(insertedCount) }, '{count} {count|archer|archers} imported.')

  // Reading has no count to show, so the zeros that `run` starts with do not appear.
  const renderWork = ({ stage, done, total }: ListProgress) =>
    stage === 'reading'
      ? progress({ label: t('archers.import.reading', 'Reading the list…') })
      : progress({ label: t('archers.import.writing', 'Writing the archers…'), done, total })

  const renderDone = (done: ImportedLicenceList) => html`
    <div class="mw-alert mw-alert--success" role="status">
      <div>
        <strong>${summaryOf(done)}</strong>
        ${
          done.skippedCount > 0 &&
          html`<p>${t('archers.import.skipped', { count: written(done.skippedCount) }, 'Left out, since they have no licence or no name: {count}.')}</p>`
        }
      </div>
    </div>`

  function renderFailure(): Html {
    const [title, reason] = failureOf(state.failure)
    return html`
      <div class="mw-alert mw-alert--danger" role="alert"><div><strong>${title}</strong>${reason && html`<p>${reason}</p>`}</div></div>`
  }

  // After a failure this is drawn again with the same file and country, so the import can be
  // repeated without choosing anew.
  const renderChoice = (): Html => html`
    ${dropZone({
      name: 'list',
      label: state.file?.name ?? t('archers.import.drop', 'Drop the federation’s list here'),
      hint: state.file ? undefined : t('archers.import.formats', 'A file that ends in .ffta or .json'),
      button: state.file
        ? t('archers.import.other', 'Choose another file')
        : t('archers.import.choose', 'Choose a file'),
      accept: '.ffta,.json,application/octet-stream,application/json',
    })}
    ${state.failure !== undefined && renderFailure()}
    <div class="mw-field">
      <label class="mw-field__label" for="archers-import-country">${t('archers.labels.iocCode', 'IOC')}</label>
      <input class="mw-input" id="archers-import-country" data-role="country" maxlength="5" value="${state.iocCode}" autocomplete="off" autocapitalize="characters" spellcheck="false" aria-describedby="archers-import-hint">
      <p class="mw-field__hint" id="archers-import-hint">${t('archers.import.hint', 'All archers of this country are replaced by those of the file, also those added by hand.')}</p>
    </div>`

  function render(): Html {
    const { file, work, done } = state
    // While the import runs the button says Close, because leaving does not cancel it.
    const leave = work || done ? t('common.close', 'Close') : t('common.cancel', 'Cancel')
    return html`
      <div class="mw-modal__body">${done ? renderDone(done) : work ? renderWork(work) : renderChoice()}</div>
      <div class="mw-modal__footer">
        <button class="mw-btn ${done ? 'mw-btn--primary' : 'mw-btn--secondary'}" type="button" data-mw-modal-close="cancel">${leave}</button>
        ${!work && !done && html`<button class="mw-btn mw-btn--primary" ${!file && html`disabled`}>${t('archers.actions.runImport', 'Run import')}</button>`}
      </div>`
  }

  // Uses `dialog`, which is declared further down, so the first call has to come after that
  // declaration.
  function draw() {
    redraw(find(root, 'form'), render())
    dialog.refreshFocus()
  }

  function show(changes: Partial<Import>) {
    Object.assign(state, changes)
    // The state is updated even after the dialog has closed, since `watch` still depends on it;
    // only the drawing is skipped.
    if (root.isConnected) draw()
  }

  /** Asks how far the import has come, until it has ended. */
  async function watch() {
    while (state.work) {
      await new Promise((next) => setTimeout(next, ASKING_MILLISECONDS))
      // The import itself tells of a lost network.
      const work = await archersService.getImportProgress().catch(() => undefined)
      // The import may end while the question is under way. Without the second look at `work`, a
      // late answer would set it again: after a failure the dialog would return to the progress,
      // and `watch` would not stop.
      if (work && state.work) show({ work })
    }
  }

  async function run(chosen: File) {
    // `work` has to be set before `watch` is called, as its loop would otherwise end at once.
    show({ work: { stage: 'reading', done: 0, total: 0 }, failure: undefined })
    // Not awaited, because it runs beside the import and ends only when `work` is cleared.
    watch()
    try {
      // The file is read inside the `try`, so one that cannot be read is reported like any other
      // failed import.
      const done = await archersService.importArchersFile({ iocCode: state.iocCode, file: await contentOf(chosen) })
      // Clears `work` and sets `done` in one step, so that the choice of a file does not flash up
      // in between.
      show({ work: undefined, done })
      if (!root.isConnected) toastService.success(summaryOf(done))
      // Called whether or not the dialog is still open, so the list behind it shows the new
      // archers.
      await imported()
    } catch (failure) {
      show({ work: undefined, failure })
      if (!root.isConnected) toastService.error(...failureOf(failure))
    }
  }

  // A change that brings no file keeps the one chosen before. The old failure goes, since it
  // belonged to the previous attempt.
  on(root, 'change', '[name=list]', ({ files }) => show({ file: files?.[0] ?? state.file, failure: undefined }))
  on(root, 'input', '[data-role=country]', ({ value }) => {
    // Written straight into the state: the field already shows what was typed, and a redraw at
    // each key could disturb the cursor.
    state.iocCode = value
  })
  on(root, 'submit', 'form', (_form, event) => {
    // Otherwise the browser would send the form itself and leave the page.
    event.preventDefault()
    if (state.file && !state.work) run(state.file)
  })

  // Removing the root is what `isConnected` detects later, in `show` and `run`.
  const dialog = createModalController(root, { initialFocus: '[name=list]', onClose: () => root.remove() })
  draw()
  dialog.open()
}

/*
 * Draws the dialog in which a competition is imported from a file, and ties it to the import
 * model. The model holds the state; the render functions turn that state into markup without
 * changing it, and the event handlers pass what the user does back to the model. Whenever the
 * model calls show, the whole form is drawn again, or a toast is raised if the dialog has left the
 * page. Whether the root element is still connected decides between the two, and also whether a
 * finished import is opened.
 */
import './import-dialog.css'
import { dayOf } from '../../days'
import { desktopImport, webImport } from '../../engine/tournament-files/import-rules'
import { messageOf } from '../../errors'
import { isLost } from '../../http/save-failures'
import { formatDays } from '../../i18n/days'
import { failureText } from '../../i18n/failures'
import type { I18n } from '../../i18n/i18n'
import type { SessionService } from '../../services/session.service'
import { find, on, redraw } from '../dom'
import { dropZone } from '../form/drop-zone'
import { type Html, html } from '../html'
import { renderFrame } from '../modal/frame'
import { createModalController, createModalRoot } from '../modal/modal'
import { progress } from '../progress'
import type { ToastService } from '../toast/toast.service'
import { renderLosses } from './import-losses'
import {
  cleanCode,
  createTournamentImport,
  type DetectedTournament,
  type ImportModal,
  type ImportOptions,
} from './import-model'

interface ImportDialogOptions extends Pick<ImportOptions, 'tournamentService'> {
  i18n: I18n
  toastService: ToastService
  sessionService: Pick<SessionService, 'save'>
  /** Shows the competition, which is the selected one by then. */
  open: () => unknown
}

/**
 * The text for the current state, used alike in the alert, the progress bar, the kit's list and
 * the note of the code field. Two refusals share the state duplicateCode, and codeValidation tells
 * them apart.
 */
const statusOf = ({ state, codeValidation }: ImportModal, { t }: I18n) =>
  ({
    idle: '',
    validationError: t('tournaments.import.validation.fileType', 'Use an Ianseo tournament file or a recovery kit.'),
    choosing: t(
      'tournaments.import.choosing',
      'This recovery kit holds several tournaments. Which one do you want back?',
    ),
    parsing: t('tournaments.import.parsing', 'Reading tournament file...'),
    duplicateCode:
      codeValidation === 'invalidCode'
        ? t('tournaments.import.invalidCode', 'Enter a code of letters and digits.')
        : t('tournaments.import.duplicateCode', 'Tournament code already exists. Enter a new code.'),
    importing: t('tournaments.import.importing', 'Importing tournament...'),
    success: t('tournaments.import.success', 'Tournament imported.'),
    error: t('tournaments.import.error', 'The tournament file could not be imported.'),
  })[state]

/** What either edition says of a file that it cannot read. */
const UNREADABLE = [desktopImport, webImport].flatMap(({ refusals }) => [
  refusals.empty,
  refusals.notCompressed,
  refusals.noTournament,
])

/**
 * Both editions' refusals are compared by their message text, so a reworded refusal still matches
 * as long as it comes from the same rules. Whatever is not among them goes through the general
 * failure texts.
 */
const failureOf = ({ failure }: ImportModal, i18n: I18n) =>
  UNREADABLE.includes(messageOf(failure))
    ? i18n.t(
        'tournaments.import.unreadable',
        'This is neither an Ianseo tournament file nor a recovery kit, or it is damaged.',
      )
    : failureText(failure, i18n)

/** What stands in the way, and why. Where the answer was lost, the file may have been imported all the same. */
function problemOf(modal: ImportModal, i18n: I18n): [string, string?] {
  // The result is also spread into toastService.error, which reads one text as the message and two
  // as title and message. States other than error have no separate reason and give one text.
  if (modal.state !== 'error') return [statusOf(modal, i18n)]
  // A lost answer gets its own text alone, because the usual 'could not be imported' might be
  // untrue.
  return isLost(modal.failure) ? [failureText(modal.failure, i18n)] : [statusOf(modal, i18n), failureOf(modal, i18n)]
}

/** A file whose code is taken waits for another, also while one that is no tournament file is refused. */
const asksForCode = ({ state, file }: ImportModal) =>
  state === 'duplicateCode' || (state === 'validationError' && file !== null)

/**
 * Gives a falsy value unless both days can be read; the kit's list then leaves the dates out, and
 * the facts show a dash.
 */
function daysOf({ startDate, endDate }: Pick<DetectedTournament, 'startDate' | 'endDate'>, { getLocale }: I18n) {
  const [from, to] = [dayOf(startDate), dayOf(endDate)]
  return from && to && formatDays(getLocale(), from, to, { day: 'numeric', month: 'long', year: 'numeric' })
}

/** The competitions of a recovery kit, the latest first. */
const renderChoice = (modal: ImportModal, i18n: I18n) => html`
  <p>${statusOf(modal, i18n)}</p>
  <ul class="mw-list">
    ${modal.inKit?.map(
      (tournament) => html`
        <li>
          <button class="mw-list__item" type="button" data-tournament="${tournament.id}">
            <span class="mw-list__text">
              <span class="mw-list__title">${tournament.name || tournament.code}</span>
              <span class="mw-list__note">${[tournament.code, daysOf(tournament, i18n)].filter(Boolean).join(' · ')}</span>
            </span>
          </button>
        </li>`,
    )}
  </ul>`

/** What the file says of its competition. */
function renderFacts({ detected }: ImportModal, i18n: I18n) {
  if (!detected) return false
  const { t } = i18n
  const days = daysOf(detected, i18n)
  return html`
    <dl class="mw-import__facts">
      <dt>${t('tournaments.create.fields.name', 'Tournament name')}</dt><dd>${detected.name || '–'}</dd>
      <dt>${t('tournaments.create.fields.code', 'Tournament code')}</dt><dd>${detected.code || '–'}</dd>
      <dt>${t('tournaments.import.dates', 'Dates')}</dt><dd>${days || '–'}</dd>
    </dl>`
}

/**
 * The note's paragraph is there even without a problem, so that aria-describedby has an element to
 * point at. The value comes from the model, so a redraw keeps what was typed only if the model has
 * been told of it.
 */
const renderCodeField = (modal: ImportModal, i18n: I18n) => html`
  <div class="mw-field">
    <label class="mw-field__label" for="import-code">${i18n.t('tournaments.import.newCode', 'New tournament code')}</label>
    <input class="mw-input" id="import-code" data-role="code" maxlength="8" autocomplete="off" autocapitalize="characters" spellcheck="false"
      aria-describedby="import-code-note" ${modal.codeValidation && html`aria-invalid="true"`} value="${modal.replacementCode}">
    <p class="${modal.codeValidation ? 'mw-field__error' : 'mw-field__hint'}" id="import-code-note">${modal.codeValidation && statusOf(modal, i18n)}</p>
  </div>`

/** How it ended, or what stands in the way. */
function renderOutcome(modal: ImportModal, i18n: I18n) {
  const { state } = modal
  if (state === 'success') {
    return html`<p class="mw-alert mw-alert--success" role="status"><strong>${statusOf(modal, i18n)}</strong></p>`
  }
  // The other states speak elsewhere: a taken or invalid code at its field, reading and importing
  // in the progress bar, the choice above its list.
  if (state !== 'error' && state !== 'validationError') return false
  const [problem, reason] = problemOf(modal, i18n)
  return html`
    <div class="mw-alert mw-alert--danger" role="alert">
      <div><strong>${problem}</strong>${reason && html`<p>${reason}</p>`}</div>
    </div>`
}

/**
 * The drop zone stays during parsing and while a code is asked for, so another file can replace
 * the current one. It is gone while importing, when a second file would come too late, and while a
 * competition is being chosen from a kit.
 */
function renderBody(modal: ImportModal, i18n: I18n): Html {
  const { state, report } = modal
  return html`
    ${
      state !== 'importing' &&
      state !== 'choosing' &&
      dropZone({
        name: 'tournament',
        label: i18n.t('tournaments.import.dropTitle', 'Drop tournament file'),
        hint: i18n.t(
          'tournaments.import.dropSubtitle',
          'An Ianseo file or a recovery kit. The import starts when the file is ready.',
        ),
        button: i18n.t('tournaments.import.browse', 'Browse file'),
        accept: '.ianseo,.zip,.sqlite,application/octet-stream,application/zip',
      })
    }
    ${renderOutcome(modal, i18n)}
    ${(state === 'parsing' || state === 'importing') && progress({ label: statusOf(modal, i18n) })}
    ${state === 'choosing' && renderChoice(modal, i18n)}
    ${renderFacts(modal, i18n)}
    ${asksForCode(modal) && renderCodeField(modal, i18n)}
    ${report && renderLosses(report, i18n)}`
}

function render(modal: ImportModal, i18n: I18n): Html {
  const isDone = modal.state === 'success'
  // During the import the button says Close, since leaving does not stop what has begun and
  // 'Cancel' would promise that.
  const leave =
    isDone || modal.state === 'importing' ? i18n.t('common.close', 'Close') : i18n.t('common.cancel', 'Cancel')
  // The Import button has no type and therefore submits the surrounding form, which leads to the
  // submit handler below. It is disabled as long as codeValidation names a problem.
  return html`
    <div class="mw-modal__body">${renderBody(modal, i18n)}</div>
    <div class="mw-modal__footer">
      <button class="mw-btn ${isDone ? 'mw-btn--primary' : 'mw-btn--secondary'}" type="button" data-mw-modal-close="cancel">${leave}</button>
      ${
        asksForCode(modal) &&
        html`<button class="mw-btn mw-btn--primary" ${modal.codeValidation && html`disabled`}>${i18n.t('tournaments.import.button', 'Import')}</button>`
      }
    </div>`
}

/**
 * Lets the user drop a competition's file, imports it and opens it. An import that was begun goes on when he leaves the
 * dialog; then a notice tells how it ended, and he stays where he is.
 */
export function openTournamentImport(options: ImportDialogOptions) {
  const { i18n, toastService, tournamentService, sessionService } = options
  const root = createModalRoot('mw-import')
  root.innerHTML = renderFrame(
    { i18n, id: 'import-title', title: i18n.t('tournaments.import.title', 'Import competition') },
    html`<form class="mw-modal__form" data-role="form" novalidate></form>`,
  ).toString()
  // From here until onClose removes it, root.isConnected means that the dialog is open.
  document.body.append(root)

  const codeField = () => root.querySelector<HTMLInputElement>('[data-role=code]')
  // Reads modal and dialog, constants that are declared further down, so the first call has to
  // come after both of them.
  function draw() {
    // Looked up before the redraw, to notice when the field first appears. Focusing and selecting
    // it on every redraw would let the next key typed overwrite the code entered so far.
    const wasAsked = codeField()
    redraw(find(root, 'form'), render(modal, i18n))
    if (!wasAsked) {
      codeField()?.focus()
      codeField()?.select()
    }
    dialog.refreshFocus()
  }

  // Speaks of outcomes alone; steps on the way, such as parsing, pass in silence. A duplicateCode
  // can still arrive after closing, when the code was taken while the import ran.
  function notify() {
    if (modal.state === 'success') {
      toastService.success(i18n.t('tournaments.feedback.imported', 'Tournament imported successfully.'))
    } else if (['error', 'duplicateCode'].includes(modal.state)) toastService.error(...problemOf(modal, i18n))
  }

  const tournamentImport = createTournamentImport({
    tournamentService,
    // Asked anew at each call, because the user may close the dialog between two steps of one
    // import.
    show: () => (root.isConnected ? draw() : notify()),
    async open({ ToId, ToCode }) {
      // Whoever has left keeps the competition selected before, as neither the session nor the
      // page is changed.
      if (!root.isConnected) return
      // Awaited first, since options.open shows whichever competition is selected.
      await sessionService.save({ selectedTournamentId: ToId, selectedTournamentCode: ToCode })
      await options.open()
    },
  })
  // Taken out once and read at every redraw, so modal has to remain the same object, changed in
  // place by the model.
  const { modal, chooseTournament, handleInstantImportFile, updateImportReplacementCode, commitInstantImport } =
    tournamentImport

  on(root, 'change', '[name=tournament]', async (field) => {
    // The file is taken before the value is reset, which empties the field's selection. The list
    // is empty when nothing was selected, and then no import starts.
    const [file] = field.files!
    // The same file, corrected meanwhile, is a new choice.
    field.value = ''
    if (file) await handleInstantImportFile(file)
  })
  on<HTMLElement>(root, 'click', '[data-tournament]', async ({ dataset }) => {
    // Data attributes are text, so '7' has to become 7 before it can match an id.
    const chosen = modal.inKit?.find(({ id }) => id === Number(dataset.tournament))
    if (chosen) await chooseTournament(chosen)
  })
  on(root, 'input', '[data-role=code]', async (input) => {
    // Written back before the check, so that the field shows the same code that the model is
    // given.
    input.value = cleanCode(input.value)
    await updateImportReplacementCode(input.value)
  })
  on(root, 'submit', 'form', async (_form, event) => {
    // Comes before the await: once the handler has yielded, the browser would already have
    // submitted the form and left the page.
    event.preventDefault()
    await commitInstantImport()
  })

  const dialog = createModalController(root, {
    initialFocus: '[name=tournament]',
    // The root goes first, so anything the model shows from then on becomes a notice and is not
    // drawn into a closed dialog. The model is told next, and gives up a file whose import has not
    // begun.
    onClose() {
      root.remove()
      tournamentImport.closeImportModal()
    },
  })
  // Drawn before opening, so that the file field named as initialFocus exists by then.
  draw()
  dialog.open()
}

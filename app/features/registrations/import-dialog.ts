/*
 * Builds the dialog through which a list of archers is chosen, previewed, corrected and imported.
 * The state lives in the object that `createImport` returns; that object is given `draw`, which
 * turns the state into the form, the footer and the preview tables. Events are caught on the root
 * and handed on from there, so the parts below it can be replaced freely. The root's being in the
 * document is the sign that the dialog is open: drawing stops without it, and a finished import is
 * then told by a toast instead of in the form.
 */
import './import.css'
import fileIcon from 'lucide-static/icons/download.svg?raw'
import { phaseNamed } from '../../core/engine/locks/locks'
import { failureText } from '../../core/i18n/failures'
import type { I18n } from '../../core/i18n/i18n'
import { find, on, redraw } from '../../core/ui/dom'
import { foldOut } from '../../core/ui/fold-out'
import { dropZone } from '../../core/ui/form/drop-zone'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { lockScope } from '../../core/ui/lock/lock-scope'
import { lockNotice } from '../../core/ui/lock/lock-toggle'
import { renderFrame } from '../../core/ui/modal/frame'
import { createModalController, createModalRoot } from '../../core/ui/modal/modal'
import { progress } from '../../core/ui/progress'
import { saveFile } from '../../core/ui/save-file'
import { askTakenBack } from '../../core/ui/scores/taken-back'
import { createImport, type ImportState, type ImportSummary } from './import.vm'
import { computeBlockingImportBlocks, drawPreview, itemAt } from './import-tables'
import { starterTemplate } from './import-template'
import type { RegistrationsViewModel } from './registrations.vm'

const PHASE = phaseNamed('participant')

/** What an import has done, as far as there is anything to tell. */
function resultLines(summary: ImportSummary, { t }: I18n): string[] {
  const { sessionsCreated, sessionsUpdated } = summary
  // Each text goes with the count that decides whether it is told. With `created` 12, `warnings` 2
  // and the rest zero, the lines for 12 created and 2 warnings remain. Sessions have one line for
  // two counts, so their sum decides: 0 created and 1 updated still gives a line.
  const lines: [count: number, text: string][] = [
    [summary.created, t('registrations.import.result.created', summary, '{created} archer(s) created')],
    [
      summary.updated,
      t(
        'registrations.import.result.updated',
        summary,
        '{updated} registered already: category changed for {changedCategories}, participation for {changedFlags}, place for {changedPlaces}',
      ),
    ],
    [summary.skipped, t('registrations.import.result.skipped', summary, '{skipped} skipped')],
    [
      summary.normalized,
      t('registrations.import.result.normalized', summary, '{normalized} participation flag(s) normalized'),
    ],
    [summary.warnings, t('registrations.import.result.warnings', summary, '{warnings} row(s) imported with a warning')],
    [
      sessionsCreated + sessionsUpdated,
      t(
        'registrations.import.sessionsSuccess',
        summary,
        '{sessionsCreated} {sessionsCreated|session|sessions} created • {sessionsUpdated} {sessionsUpdated|session|sessions} updated',
      ),
    ],
    [
      summary.teamsAssigned,
      t(
        'registrations.import.teamsSuccess',
        summary,
        '{teamsAssigned} {teamsAssigned|team assignment|team assignments} applied',
      ),
    ],
    [
      summary.targetsAssigned,
      t('registrations.import.targetsSuccess', summary, '{targetsAssigned} target face assignments applied'),
    ],
    [
      summary.addressesAssigned,
      t('registrations.import.addressesSuccess', summary, '{addressesAssigned} address(es) applied'),
    ],
    [
      summary.simpleAssigned,
      t('registrations.import.simpleSuccess', summary, '{simpleAssigned} other line(s) applied'),
    ],
  ]
  // An empty array from `flatMap` drops the line, so a count of zero leaves no trace; where all
  // are zero, a single fallback line is told.
  const told = lines.flatMap(([count, text]) => (count ? [text] : []))
  return told.length ? told : [t('registrations.import.result.nothing', 'Nothing to import.')]
}

const renderResult = (summary: ImportSummary, i18n: I18n): Html => html`
  <div class="mw-alert mw-alert--success" role="status">
    <div>
      <strong>${i18n.t('registrations.import.result.title', 'Import complete')}</strong>
      <ul>${resultLines(summary, i18n).map((line) => html`<li>${line}</li>`)}</ul>
    </div>
  </div>`

function renderOptions({ existingMode, autoNormalizeParticipationFlags, preview }: ImportState, { t }: I18n): Html {
  const hints = [
    t(
      'registrations.import.sessionDirectives.hint',
      'Sessions can be created or updated from the same file: by a "##SESSION##" line in a CSV, or a "Sessions" sheet in an XLSX.',
    ),
    t(
      'registrations.import.teamDirectives.hint',
      'An archer’s second and third teams are set by "##TEAM2##" and "##TEAM3##" lines in a CSV, or "Team2" and "Team3" sheets in an XLSX.',
    ),
    t(
      'registrations.import.targetDirectives.hint',
      'An archer’s target face is set for all sessions by a "##TARGET##" line in a CSV, or a "Target" sheet in an XLSX; a session number at its end limits it to that session.',
    ),
    t(
      'registrations.import.simpleDirectives.hint',
      'Birth date, sub-class, wheelchair, club, e-mail, address, caption, photo name, extras and local federation id have lines of their own, too: the full template shows one of each.',
    ),
  ]
  const modes = {
    insertOnly: t('registrations.import.mode.insertOnly', 'Only import new registrations'),
    upsert: t('registrations.import.mode.upsert', 'Update existing registrations'),
  }
  return foldOut(
    { id: 'registrations-import-options', title: t('registrations.import.advanced', 'Advanced options') },
    html`
      <label class="mw-field">
        <span class="mw-field__label">${t('registrations.import.existingMode', 'Existing registrations')}</span>
        <select class="mw-input" name="existingMode">
          ${Object.entries(modes).map(([mode, label]) => html`<option value="${mode}" ${mode === existingMode && html`selected`}>${label}</option>`)}
        </select>
      </label>
      <label class="mw-check">
        <input type="checkbox" name="autoNormalizeParticipationFlags" ${autoNormalizeParticipationFlags && html`checked`}>
        ${t('registrations.import.autoNormalizeParticipationFlags', 'Auto-normalize participation flags by session/category/division')}
      </label>
      ${
        !preview &&
        html`
          <ul class="mw-muted">${hints.map((hint) => html`<li>${hint}</li>`)}</ul>
          <div class="mw-row">
            <button class="mw-btn mw-btn--secondary" type="button" data-role="full-template" data-once>${t('registrations.import.downloadFullTemplate', 'Full template (every ##...## line)')}</button>
            <button class="mw-btn mw-btn--secondary" type="button" data-role="export" data-once>${t('registrations.import.exportForReimport', 'Export current registrations (re-importable)')}</button>
          </div>`
      }`,
  )
}

function renderForm(state: ImportState, i18n: I18n): Html {
  const { t } = i18n
  const { file, preview, loading, failure, result } = state
  if (result) return renderResult(result, i18n)
  const blocking = preview ? computeBlockingImportBlocks(preview, i18n) : []
  // Where no row can be taken, its columns are most likely a club's own.
  const lacksColumns = preview && preview.summary.total > 0 && !preview.summary.ready
  // The template is offered before a preview, and again where a file has rows but none is ready:
  // 40 rows with 0 ready show it, 40 with 1 ready do not, nor does a preview without rows.
  return html`
    ${dropZone({
      name: 'file',
      label: file?.name ?? t('registrations.import.drop', 'Drop your file here, or click to choose it'),
      hint: t('registrations.import.fileHint', 'Accepted formats: .csv and .xlsx.'),
      accept: '.csv,.xlsx',
    })}
    ${
      (!preview || lacksColumns) &&
      html`
        <div class="registrations-import__template">
          <p class="mw-muted">${t('registrations.import.templateHint', 'One line per archer: licence number, session, division, category… Start from the template so the columns are in the right order.')}</p>
          <button class="mw-btn mw-btn--secondary" type="button" data-role="template" data-once>${icon(fileIcon)}${t('registrations.import.template', 'Download the template')}</button>
        </div>`
    }
    ${renderOptions(state, i18n)}
    ${loading && progress({ label: loading === 'reading' ? t('registrations.import.reading', 'Reading the file…') : t('registrations.import.importing', 'Registering the archers…') })}
    ${failure !== null && html`<p class="mw-alert mw-alert--danger" role="alert">${failureText(failure, i18n)}</p>`}
    ${
      blocking.length > 0 &&
      html`
        <div class="mw-alert mw-alert--danger">
          <p class="mw-row">
            ${t('registrations.import.blocking.intro', 'Fix the errors before importing:')}
            ${blocking.map(({ list, title, errors }) => html`<button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-block="${list}">${title} (${errors})</button>`)}
          </p>
        </div>`
    }
    ${preview && html`<p class="mw-muted">${t('registrations.import.dirtyHint', 'Edited rows turn orange until you click "Recheck edited rows".')}</p>`}`
}

/**
 * The buttons follow from the state: without file, preview or result there is just “Close”, a file
 * adds “Preview file”, and a preview brings “Recheck edited rows” and the import in its stead.
 * `preview` and `result` are tested apart, so a state that held both would show the buttons of
 * both.
 */
function renderFooter({ file, preview, loading, result }: ImportState, i18n: I18n): Html {
  const { t } = i18n
  // One error in one list is enough to hold back the whole import. Rechecking stays possible then,
  // as it is the way to get the errors counted again.
  const isBlocked = preview && computeBlockingImportBlocks(preview, i18n).length > 0
  const busy = loading && html`disabled`
  return html`
    ${result && html`<button class="mw-btn mw-btn--secondary" type="button" data-role="again">${t('registrations.import.result.importAnother', 'Import another file')}</button>`}
    <button class="mw-btn ${result ? 'mw-btn--primary' : 'mw-btn--secondary'}" type="button" data-mw-modal-close="cancel">${t('common.close', 'Close')}</button>
    ${file && !preview && html`<button class="mw-btn mw-btn--primary" type="button" data-role="read" ${busy}>${t('registrations.import.preview', 'Preview file')}</button>`}
    ${
      preview &&
      html`
        <button class="mw-btn mw-btn--secondary" type="button" data-role="recheck" ${busy}>${t('registrations.import.recheck', 'Recheck edited rows')}</button>
        <button class="mw-btn mw-btn--primary" type="button" data-role="commit" data-lock-write ${(loading || isBlocked) && html`disabled`}>${t('registrations.import.commit', 'Import registrations')}</button>`
    }`
}

/**
 * Lets the user choose a list of archers, correct it and import it. An import that was begun goes on when he leaves the
 * dialog; then a notice tells how it ended.
 */
export function openImportDialog(vm: RegistrationsViewModel) {
  const { i18n, toastService, importService, tournamentId } = vm
  const { t } = i18n
  const root = createModalRoot('registrations-import')
  root.innerHTML = renderFrame(
    {
      i18n,
      id: 'registrations-import-title',
      title: t('registrations.import.title', 'Import participants file'),
      help: {
        label: t('registrations.import.help.aria', 'Help'),
        title: t('registrations.import.help.title', 'Registering the participants'),
        text: t(
          'registrations.import.help.text',
          'Import here the list of the archers who take part in this competition, as a CSV or XLSX file. It is another list than that of the federation, which the screen “Archers” imports: by its licence number, each archer is found there. A line “##SESSION##” or a sheet “Sessions” can make the sessions at the same time. You can also register an archer by hand, without a file.',
        ),
      },
    },
    html`
      <div class="mw-modal__form" ${lockScope(tournamentId, PHASE)}>
        ${lockNotice({ i18n, tournamentId, phase: PHASE })}
        <div class="mw-modal__body">
          <div class="mw-stack" data-role="form"></div>
          <div class="mw-stack" data-role="preview"></div>
        </div>
        <div class="mw-modal__footer" data-role="footer"></div>
      </div>`,
  ).toString()
  // Comes before the first `draw()`, which does nothing while the root is outside the document.
  document.body.append(root)

  let shown: ImportState['preview'] = null
  // Form and footer are redrawn at each call on an open dialog, the tables only when the state
  // holds another preview object. Drawing them at each change of state would throw away the scroll
  // position and the `is-edited` marks, which are set on the rows in the page and not by
  // `renderRow`. So a preview that is changed in place does not show: it takes a new object to
  // redraw the tables.
  function draw() {
    // An import may end after the dialog was closed, and then there is nothing to draw on.
    if (!root.isConnected) return
    root.classList.toggle('has-preview', state.preview !== null)
    redraw(find(root, 'form'), renderForm(state, i18n))
    redraw(find(root, 'footer'), renderFooter(state, i18n))
    const place = find(root, 'preview')
    // While a file is read or an import runs, the fields take neither focus nor clicks, so no
    // correction slips in under a request on its way.
    place.inert = state.loading !== null
    if (state.preview !== shown) {
      shown = state.preview
      if (shown) drawPreview(place, shown, i18n)
      else place.replaceChildren()
    }
    dialog.refreshFocus()
  }

  const { previewImportRegistrations, commitImportRegistrations } = importService
  const service = {
    previewImportRegistrations,
    // `askTakenBack` gets the import as a function, and what it passes to that function joins the
    // request as `takenBack`.
    commitImportRegistrations: (request: Parameters<typeof commitImportRegistrations>[0]) =>
      askTakenBack({ ...vm, shownIn: root }, (takenBack) => commitImportRegistrations({ ...request, takenBack })),
  }
  // `draw` uses `state` and `dialog`, which are assigned further down, so it must not be called
  // while `createImport` is still running.
  const registrationsImport = createImport(service, tournamentId, draw)
  const { state } = registrationsImport

  // Runs on when the dialog is closed meanwhile. A success refreshes the registrations whether the
  // dialog is open or not; after that an open dialog leaves the telling to `draw`, and a closed
  // one to a toast with the result or the failure.
  async function commit() {
    const isDone = await registrationsImport.commitImportRows()
    if (isDone) await vm.refresh()
    // Asked after both waits, since the user can close the dialog during either of them.
    if (root.isConnected) return
    if (isDone) toastService.success(resultLines(state.result!, i18n).join(' • '))
    else
      toastService.error(
        t('registrations.import.errors.commitFailed', 'Import failed.'),
        failureText(state.failure, i18n),
      )
  }

  on(root, 'change', '[name=file]', async (field) => {
    // Must be read before the value is cleared, as that empties `files` too.
    const [file] = field.files!
    // The same file, corrected meanwhile, is a new choice.
    field.value = ''
    if (file) await registrationsImport.chooseImportFile(file)
  })
  on(root, 'change', '[name=existingMode]', ({ value }) => registrationsImport.chooseOption({ existingMode: value }))
  on(root, 'change', '[name=autoNormalizeParticipationFlags]', ({ checked }) =>
    registrationsImport.chooseOption({ autoNormalizeParticipationFlags: checked }),
  )
  // Listens to the fields in the table frames alone; the file and the options have listeners of
  // their own. Rows are built late and replaced, and a listener on the root serves them without
  // being attached again.
  on(root, 'change', '.registrations-import__frame [name]', (field) => {
    const item = itemAt(state.preview!, field)
    if (!item) return
    // The `value` of a checkbox does not tell whether it is ticked, so it is passed on as `1` or
    // `0`; the table draws `0` as unticked.
    registrationsImport.correct(
      item,
      field.name,
      field.type === 'checkbox' ? String(Number(field.checked)) : field.value,
    )
    // Set on the row itself, as `renderRow` knows nothing of edits; the next new preview draws its
    // rows without the mark.
    field.closest('tr')!.classList.add('is-edited')
  })
  // `data-block` holds the name of the list, which also ends the id that `drawPreview` gives the
  // section: `teamDirectives` leads to `registrations-import-teamDirectives`.
  on<HTMLElement>(root, 'click', '[data-block]', ({ dataset }) => {
    const block = root.querySelector<HTMLElement>(`#registrations-import-${dataset.block}`)!
    // Configuration lines sit in a fold, and what is in a closed one can neither be scrolled to
    // nor focused. The archers' table has no fold around it, hence the test.
    const section = block.closest('details')
    if (section) section.open = true
    block.scrollIntoView()
    block.focus({ preventScroll: true })
  })
  on(root, 'click', '[data-role=read]', registrationsImport.runImportPreview)
  on(root, 'click', '[data-role=recheck]', registrationsImport.rerunImportPreview)
  on(root, 'click', '[data-role=commit]', commit)
  on(root, 'click', '[data-role=again]', registrationsImport.resetImportDialogForm)
  on(root, 'click', '[data-role=template]', async () => saveFile(starterTemplate(await vm.readCategories(), i18n)))
  on(root, 'click', '[data-role=full-template]', async () => saveFile(await importService.buildImportTemplate()))
  on(root, 'click', '[data-role=export]', async () => saveFile(await importService.exportRegistrations(tournamentId)))

  const dialog = createModalController(root, {
    initialFocus: '[name=file]',
    closeOnOverlayClick: false,
    // Taking the root out of the document is what `draw` and `commit` recognise a closed dialog
    // by.
    onClose: () => root.remove(),
  })
  // Waits until `dialog` is assigned: `draw` ends with `dialog.refreshFocus()`, which would throw
  // before. It comes ahead of `open()`, so that the file field for the initial focus exists when
  // the dialog opens.
  draw()
  dialog.open()
}

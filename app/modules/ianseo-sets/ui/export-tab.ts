/*
 * Draws the export screen as HTML from the exporter's state and changes nothing itself. Without
 * tables it shows that it is loading, an error or a hint to open a competition. With tables it
 * shows a form for the names and the code, the choice of an earlier export to add to, and the
 * generated files with one of them in view. The `data-role` and `data-file` attributes are what
 * the page's handlers listen for, so they must be renamed in both places together.
 */
import type { I18n } from '../../../core/i18n/i18n'
import { emptyState } from '../../../core/ui/empty-state'
import { textField } from '../../../core/ui/form/fields'
import { submitButton } from '../../../core/ui/form/form'
import { type Html, html } from '../../../core/ui/html'
import { renderIcon } from '../../../core/ui/icons/icons'
import type { SetExport } from '../application/set-export'

/** The earlier export that the rules join, or the way to choose one. */
function renderBase({ state }: SetExport, { t }: I18n): Html {
  // `base` is the manifest of the earlier export and decides which of the two controls appears: a
  // file input while there is none, a button to drop it afterwards.
  const { base, baseName } = state
  if (!base) {
    return html`
      <label class="mw-btn mw-btn--secondary">
        <input class="mw-visually-hidden" type="file" accept=".json,application/json" data-role="base">
        ${t('ianseoSets.export.base', 'Add to an earlier export (marwen-set.json)')}
      </label>`
  }
  // The count covers the rules in the earlier export alone, without the one about to be added.
  const values = { code: base.code, file: baseName, count: base.rules.length }
  return html`
    <p>${t('ianseoSets.export.baseOn', values, 'Added to the set {code} from {file} ({count} sub-rules already).')}</p>
    <button class="mw-btn mw-btn--secondary" type="button" data-role="drop-base">${t('ianseoSets.export.baseClear', 'Start a new set instead')}</button>`
}

/**
 * Lists the files as buttons above the text of the chosen one. A button shows the path without its
 * set folder, so 'CLUB/sets.php' reads 'sets.php', while `data-file` keeps the full path because
 * that is the key into `set.files`.
 */
function renderFiles({ state }: SetExport, { t }: I18n): Html | false {
  const { set, preview } = state
  // Before a set has been generated there is nothing to list or preview.
  if (!set) return false
  return html`
    <section class="mw-card" aria-labelledby="ianseo-files">
      <h2 class="mw-card__title" id="ianseo-files">${t('ianseoSets.export.files', 'Generated files')}</h2>
      <div class="mw-row">
        ${Object.keys(set.files).map(
          (path) => html`
            <button class="mw-btn mw-btn--small ${path === preview ? 'mw-btn--primary' : 'mw-btn--secondary'}" type="button" data-file="${path}" aria-pressed="${String(path === preview)}">${path.slice(path.indexOf('/') + 1)}</button>`,
        )}
      </div>
      <pre class="ianseo-file" tabindex="0" aria-label="${preview}" data-role="preview">${set.files[preview]}</pre>
    </section>`
}

/** The open competition's rules as a set, file by file. */
export function renderExport(exporter: SetExport, i18n: I18n): Html {
  const { t } = i18n
  const { form, state } = exporter
  const { tables, base, set, isReading, error } = state
  // The order counts: while a read is going on the waiting line wins, and only after it does an
  // error or the hint appear.
  if (!tables) {
    if (isReading) return html`<p class="mw-waiting" role="status">${t('ianseoSets.loading', 'Loading…')}</p>`
    // A failed read uses the same empty state, with the error in place of the hint, so the way to
    // choose a competition stays at hand.
    return emptyState({
      icon: renderIcon('tournament'),
      title: error || t('ianseoSets.export.none', 'Open a competition first: its rules are what gets exported.'),
      action: html`<a class="mw-btn mw-btn--primary" href="#/dashboard">${t('ianseoSets.export.choose', 'Choose a competition')}</a>`,
    })
  }
  const { Tournament, Divisions, Classes, Events, TargetFaces } = tables
  // The keys are the placeholders of the translated text, so they have to match those in the
  // translations.
  const counts = {
    divisions: Divisions.length,
    classes: Classes.length,
    events: Events.length,
    faces: TargetFaces.length,
  }
  // A rule that joins an earlier export takes over its set, so name and code are locked then. The
  // sub-rule name stays open because it belongs to the new rule.
  const fixed = base && html`readonly`
  // The form can stand without a set: the install hint waits for `set`, and an error is shown
  // above the button while the fields remain editable.
  return html`
    <div class="ianseo-export">
      <form class="mw-card" data-form="${form.id}" novalidate autocomplete="off">
        <header class="mw-card__header">
          <h2 class="mw-card__title">${Tournament.ToName}</h2>
          <p class="mw-card__note">${t('ianseoSets.export.counts', counts, 'Divisions: {divisions} · classes: {classes} · events: {events} · target faces: {faces}')}</p>
        </header>
        <div class="mw-fields">
          ${textField(form, 'ruleLabel', t('ianseoSets.export.ruleLabel', 'Sub-rule name (what Ianseo lists)'), { isWide: true })}
          ${textField(form, 'label', t('ianseoSets.export.label', 'Set name'), { attributes: fixed })}
          ${textField(form, 'code', t('ianseoSets.export.code', 'Set code (Ianseo folder)'), { attributes: html`maxlength="12" ${fixed}` })}
        </div>
        ${renderBase(exporter, i18n)}
        ${error && html`<p class="mw-alert mw-alert--danger" role="alert">${error}</p>`}
        ${submitButton(form, t('ianseoSets.export.download', 'Download the set (.zip)'))}
        ${
          set &&
          html`<p class="mw-muted">${t(
            'ianseoSets.export.install',
            { count: set.manifest.rules.length },
            'In Ianseo: unzip into Modules/Sets/. The set then appears in Competition > New, with {count} sub-rule(s).',
          )}</p>`
        }
      </form>
      ${renderFiles(exporter, i18n)}
    </div>`
}

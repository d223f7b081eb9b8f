/*
 * Draws the preferences pane and saves its changes without waiting for the button. Text is saved
 * after a pause in typing, other changes as the form reports them, and a submit runs through all
 * fields once more. These ways meet in the model's change method, which compares with the settings
 * object held by the page and sends only the differences. That object and the form's values are
 * the shared state: the first is what the page takes as stored, the second what its user has
 * entered.
 */
import './preferences.css'
import { ianseoImageDataUri } from '../../core/engine/images'
import { LOGO_SETTINGS, type LogoSettings, type Settings } from '../../core/engine/settings/settings'
import { find, on, redraw } from '../../core/ui/dom'
import { foldOut } from '../../core/ui/fold-out'
import { checkField, numberField, selectField, textField } from '../../core/ui/form/fields'
import { bindForm, createForm, submitButton, submitProblem } from '../../core/ui/form/form'
import { type Html, html } from '../../core/ui/html'
import { readLogoFile } from '../../core/ui/logo-file'
import type { ServiceLocator } from '../../core/ui/services'
import { paneHeader } from './pane-parts'
import {
  fieldsOf,
  type PreferenceFields,
  type PreferenceName,
  preferenceChoices,
  preferenceLabel,
  settingsFor,
} from './preferences'

/** Whoever pauses for that long may go away without leaving the field. */
const TYPING_MILLISECONDS = 550
/**
 * How long the mark for a finished save stays before it is emptied.
 */
const SAVED_MILLISECONDS = 1600

/**
 * The settings object is altered in place by change and refresh and must not be replaced: bind
 * takes it out of the model once and goes on reading from it.
 */
export async function createViewModel(locator: ServiceLocator) {
  const [i18n, settingsService] = [locator.get('i18n'), locator.get('settingsService')]
  const settings = await settingsService.readAll()
  const form = createForm({ id: 'preferences', i18n, values: fieldsOf(settings) })
  return {
    i18n,
    saveService: locator.get('saveService'),
    toastService: locator.get('toastService'),
    /** As this page has them, stored or not yet. */
    settings,
    form,

    /** Saves those that differ from what stands there; answers nothing where none does. */
    change(name: PreferenceName, values: Partial<Settings>) {
      // Without this comparison one edit would be sent twice, first after the typing pause and
      // again when the form reports the change. It also lets a submit pass all fields without
      // sending the untouched ones.
      const changed = Object.entries(values).filter(([key, value]) => settings[key as keyof Settings] !== value)
      // Callers get undefined here instead of a promise, hence the optional call on the result in
      // bind.
      if (!changed.length) return
      // Happens before the service answers. The same value is then not sent again while the save
      // is under way, and a drawing right afterwards already shows it.
      Object.assign(settings, values)
      return settingsService.change(Object.fromEntries(changed), { label: preferenceLabel(name, i18n.t) })
    },

    async refresh() {
      // Replaces the page's own view of the settings, including values taken over early for a save
      // that was refused. The form's values are rebuilt from it, so entries that were not yet
      // committed are lost.
      Object.assign(settings, await settingsService.readAll())
      form.values = fieldsOf(settings)
    },
  }
}
type ViewModel = Awaited<ReturnType<typeof createViewModel>>

const card = (title: string, content: Html, note?: string) => html`
  <section class="mw-card">
    <h3 class="mw-card__title">${title}</h3>
    ${note && html`<p class="mw-muted">${note}</p>`}
    ${content}
  </section>`

/**
 * The rules profile is shown from the settings and not from the form, because it cannot be edited
 * here; an empty one is displayed as FR.
 */
function organizer({ i18n: { t }, form, settings }: ViewModel) {
  const label = (name: PreferenceName) => preferenceLabel(name, t)
  const papers = ['A4', 'A3'].map((paper) => ({ value: paper, label: paper }))
  const placeholder = (text: string) => ({ attributes: html`placeholder="${text}"` })
  return card(
    t('settings.preferences.organizerTitle', 'Organizer defaults'),
    html`
      <div class="mw-fields">
        ${textField(form, 'organizerCode', label('organizerCode'))}
        ${textField(form, 'organizerName', label('organizerName'))}
        ${textField(
          form,
          'defaultCompetitionLocation',
          label('defaultCompetitionLocation'),
          placeholder(t('settings.preferences.defaultCompetitionLocationPlaceholder', 'Competition venue')),
        )}
        ${textField(form, 'timezone', label('timezone'), placeholder('+02:00'))}
      </div>
      ${foldOut(
        { id: 'preferences-advanced', title: t('settings.preferences.advancedToggle', 'Advanced parameters') },
        html`
          <div class="mw-fields">
            ${textField(form, 'currency', label('currency'), placeholder('EUR'))}
            ${selectField(form, 'paperType', label('paperType'), { choices: papers })}
          </div>
          <p>
            ${t('settings.preferences.defaultRulesProfile', 'Default rules profile')}
            <span class="mw-pill">${settings['Competition.DefaultRulesProfile'] || 'FR'}</span>
            <span class="mw-muted">${t('settings.preferences.defaultRulesProfileHint', 'Used to filter organizer-facing discipline templates.')}</span>
          </p>`,
      )}`,
  )
}

/** The lists whose choices and names are all that there is to them. */
const lists = ({ i18n: { t }, form }: ViewModel, names: readonly (keyof ReturnType<typeof preferenceChoices>)[]) => {
  // Choices and fields share their names, so one name finds the value, the label and the options
  // alike.
  const choices = preferenceChoices(t)
  return html`
    <div class="mw-fields">
      ${names.map((name) => selectField(form, name, preferenceLabel(name, t), { choices: choices[name] }))}
    </div>`
}

function scoreCards(vm: ViewModel) {
  const { t } = vm.i18n
  // Taken from the form and not from the settings, so the little sheet follows the choice as it
  // stands in the lists.
  const { scoreCardOrientation4, scoreCardStyle } = vm.form.values
  // This is caption text only. Landscape reads '1x4' here, while scoreCardLayoutOf stores '4x1',
  // so the two must not be exchanged.
  const layout = scoreCardOrientation4 === 'landscape' ? '1x4' : '2x2'
  return card(
    t('settings.preferences.pdfTitle', 'Scorecards and export defaults'),
    html`
      ${lists(vm, ['scoreCardOrientation4', 'scoreCardStyle'])}
      <figure class="preferences-sheet">
        <div class="preferences-sheet__paper" data-orientation="${scoreCardOrientation4}" data-style="${scoreCardStyle}" aria-hidden="true">
          <i></i><i></i><i></i><i></i>
        </div>
        <figcaption class="mw-muted">
          <span class="mw-pill">${t('settings.preferences.fourArchers', '4 archers')}</span>
          <span class="mw-pill">${layout} ${scoreCardStyle === 'style2' ? 'RStyle' : 'IStyle'}</span><br>
          ${t('settings.preferences.scoreCardThreeArchersHint', 'For 3 archers, Marwen will always use landscape and only switch the style variant.')}</figcaption>
      </figure>`,
  )
}

/**
 * Whether the interval is disabled is decided while drawing, from the value of the checkbox in the
 * form; switching the sync shows there only with the next drawing.
 */
function registrations({ i18n: { t }, form }: ViewModel) {
  return card(
    t('settings.preferences.inscriptionsSyncTitle', 'Participants sync'),
    html`
      ${checkField(form, 'inscriptionsAutoSync', preferenceLabel('inscriptionsAutoSync', t))}
      <div class="mw-grid">
        ${numberField(
          form,
          'inscriptionsAutoSyncIntervalMinutes',
          preferenceLabel('inscriptionsAutoSyncIntervalMinutes', t),
          { disabled: !form.values.inscriptionsAutoSync },
        )}
      </div>`,
    t(
      'settings.preferences.inscriptionsAutoSyncHint',
      'Runs when a tournament with a validated sync token opens, then repeats at this interval. Leave off for manual sync only.',
    ),
  )
}

function logos({ i18n: { t }, settings }: ViewModel) {
  const slots = LOGO_SETTINGS.map((name) => {
    // The setting holds the image itself as a data URI. An empty one leaves out both the picture
    // and the button for removing it.
    const address = settings[name]
    return html`
      <div class="preferences-logo" data-key="${name}">
        <h4 class="mw-field__label" id="${name}">${preferenceLabel(name, t)}</h4>
        <span class="preferences-logo__place">${address && html`<img src="${address}" alt="">`}</span>
        <div class="mw-row" role="group" aria-labelledby="${name}">
          <label class="mw-btn mw-btn--secondary mw-btn--small">
            <input class="mw-visually-hidden" type="file" accept="image/png,image/jpeg" data-branding-file="${name}">
            ${t('tournaments.branding.choose', 'Choose an image')}
          </label>
          ${address && html`<button class="mw-btn mw-btn--ghost mw-btn--small" type="button" data-branding-clear="${name}">${t('settings.preferences.brandingRemove', 'Remove')}</button>`}
        </div>
      </div>`
  })
  return card(
    t('settings.preferences.brandingTitle', 'Logos'),
    html`<div class="mw-grid">${slots}</div>`,
    t(
      'settings.preferences.brandingHint',
      'Applied to scorecard PDFs by default when a new tournament is created. Each tournament can override these afterwards.',
    ),
  )
}

/**
 * Builds everything from the model and changes nothing, so it can be called again after any
 * change. The roles and data attributes in the markup are what bind and the saved mark look for.
 */
export function render(vm: ViewModel): Html {
  const { i18n, form } = vm
  const { t } = i18n
  const actions = html`
    <span class="preferences-saved" role="status" data-role="autosave-status" data-kept></span>
    ${submitButton(form, t('common.save', 'Save'))}`
  return html`
    <form class="preferences" data-form="preferences" novalidate autocomplete="off">
      ${paneHeader(
        t('settings.preferences.title', 'Competition defaults and print preferences'),
        t(
          'settings.preferences.subtitle',
          'Define the organizer defaults and the scorecard behavior you want Marwen to reuse quietly.',
        ),
        actions,
      )}
      ${submitProblem(form)}
      ${organizer(vm)}
      ${logos(vm)}
      ${scoreCards(vm)}
      ${card(
        t('settings.preferences.targetAssignmentTitle', 'Target assignment defaults'),
        lists(vm, ['targetDensity', 'distanceDirection', 'clubConstraint', 'letterOrder', 'patrolGap']),
      )}
      ${registrations(vm)}
    </form>`
}

/** Tells for a moment that something is stored. */
function createSavedMark(pane: HTMLElement, text: () => string) {
  // Shared by all calls of the returned function, so there is one countdown for the mark.
  let timer: ReturnType<typeof setTimeout>
  return () => {
    // Looked up at each call, so that the mark does not depend on an element from before a redraw.
    const mark = find(pane, 'autosave-status')
    mark.textContent = text()
    // A second save within the 1600 milliseconds restarts the countdown; otherwise the first timer
    // would wipe the newer message too early.
    clearTimeout(timer)
    timer = setTimeout(() => mark.replaceChildren(), SAVED_MILLISECONDS)
  }
}

/** Shows again what is stored, once its user has decided about a change that was refused. */
function followRefusals(pane: HTMLElement, { saveService, refresh }: ViewModel, draw: () => void) {
  // One refused entry among the waiting changes of the settings is enough.
  const isRefused = () => saveService.of('settings', 'saveParameters').some(({ state }) => state === 'refused')
  // Starts from the present state, so a refusal that was there before this pane opened is also
  // noticed once it is decided.
  let wasRefused = isRefused()
  saveService.onChange(pane, async () => {
    // Only the step from refused to no longer refused counts; ordinary saves also notify and must
    // not overwrite what is being typed.
    const isOver = wasRefused && !isRefused()
    // Set before the wait below, so a notification that arrives during the reading does not count
    // the same decision again.
    wasRefused = isRefused()
    if (!isOver) return
    // The drawing has to come after this, since it works from the values read here.
    await refresh()
    draw()
  })
}

export function bind(pane: HTMLElement, vm: ViewModel) {
  const { i18n, form, settings, saveService, toastService } = vm
  const { t } = i18n
  const draw = () => redraw(pane, render(vm))
  const tellSaved = createSavedMark(pane, () => t('settings.feedback.autosaved', 'Saved'))

  /** A refusal stands in the list of what is not saved, with both values to choose from. */
  const change = (name: PreferenceName, values: Partial<Settings>) => vm.change(name, values)?.then(tellSaved, () => {})
  // Reads the form's values when it is called, so a delayed call saves the latest text and not the
  // one from when the timer was set.
  const commit = (name: keyof PreferenceFields) => change(name, settingsFor(name, form.values))

  let typing = 0
  on(pane, 'input', '[type=text]', ({ name, value }) => {
    // Each keystroke starts the pause anew, so a word typed without stopping is saved once.
    clearTimeout(typing)
    // Only the value kept for saving is trimmed. The text in the input stays as typed, since
    // removing a space there would hinder typing a second word.
    form.values = { ...form.values, [name]: value.trim() }
    // The name travels as an argument of the timer, because the pause may end long after this
    // event.
    typing = window.setTimeout(commit, TYPING_MILLISECONDS, name)
  })

  bindForm(pane, form, {
    draw,
    change(name) {
      // Must come before the next step: it updates the settings at once, and the field is then
      // read back from them. An interval of 2.7 is stored as 2 and so returns to the form as 2.
      commit(name)
      // An interval of 0 is stored as 1, and no currency as the euro.
      form.values = { ...form.values, [name]: fieldsOf(settings)[name] }
    },
    async save() {
      // The single promises are not collected here; the save service is asked instead when all of
      // them are through. If nothing differs, nothing is sent and the success message still
      // appears.
      for (const name of Object.keys(form.values) as (keyof PreferenceFields)[]) commit(name)
      // Entries that remain after this are refused or still waiting, and either of them holds back
      // the success message.
      await saveService.whenIdle()
      // Without a network the header says that they wait.
      if (saveService.of('settings', 'saveParameters').length) return
      toastService.success(t('settings.feedback.saved', 'Preferences saved.'))
    },
  })

  on(pane, 'change', '[data-branding-file]', async (field) => {
    // The file is taken out first, because resetting the input's value further down empties its
    // list.
    const [chosen] = field.files!
    const name = field.dataset.brandingFile as keyof LogoSettings
    // The same file, corrected meanwhile, is a new choice.
    field.value = ''
    // Closing the file dialog without a choice leaves the present logo alone.
    if (!chosen) return
    try {
      // A file that cannot be read ends in the catch below, before any setting was touched.
      const { file, isResized } = await readLogoFile(chosen)
      // Not awaited: the model takes over the new image at once, so the drawing that follows
      // already shows it while the save is still running.
      change(name, { [name]: ianseoImageDataUri(file.bytes) })
      draw()
      // An image taken as it was needs no message of its own; the saved mark already tells of it.
      if (!isResized) return
      toastService.success(
        t('settings.preferences.brandingResized', 'Image was automatically resized to fit the 300KB limit.'),
      )
    } catch (error) {
      toastService.error(error as Error)
    }
  })
  on<HTMLElement>(pane, 'click', '[data-branding-clear]', ({ dataset }) => {
    const name = dataset.brandingClear as keyof LogoSettings
    // The empty string is the stored form of having no logo, and the drawing then leaves out
    // picture and button.
    change(name, { [name]: '' })
    draw()
  })
  followRefusals(pane, vm, draw)
}

/*
 * Lets the look of the whole application be chosen: language, theme, accent color, text size and
 * density. The choices are radio buttons whose names say which setting they stand for; bind hands
 * the value of a changed one to the matching setter of the settings service. Nothing is kept here:
 * the view model reads the settings from the service whenever they are asked for, so a new drawing
 * shows the present state. Those who may not change the installation see the same screen,
 * disabled.
 */
import './appearance.css'
import successIcon from 'lucide-static/icons/circle-check.svg?raw'
import errorIcon from 'lucide-static/icons/circle-x.svg?raw'
import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import { type PageSettings, SETTING_CHOICES } from '../../core/engine/settings/settings'
import type { Translate } from '../../core/i18n/i18n'
import { resolveTheme } from '../../core/services/appearance'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import type { ServiceLocator } from '../../core/ui/services'
import { THEME_OPTIONS } from '../../core/ui/theme/catalogue'
import { ACCENTS } from '../../core/ui/theme/palette'
import { renderThemePicker } from '../../core/ui/theme/theme-picker'
import { paneHeader } from './pane-parts'

export const createViewModel = (locator: ServiceLocator) => ({
  i18n: locator.get('i18n'),
  runtime: locator.get('runtime'),
  settingsService: locator.get('settingsService'),
  /** As they are chosen at each drawing. */
  get settings() {
    // A getter, so that one view model serves many drawings. Copying the view model with a spread
    // would freeze the settings at that moment.
    return this.settingsService.getSettings()
  },
  mayChange: locator.get('featureAccessService').canChangeInstallation(),
})
type ViewModel = ReturnType<typeof createViewModel>

/**
 * Each name is at once a key of the page settings, the name of a radio group and a key of the
 * table in bind. All three have to agree.
 */
type Look = 'locale' | 'accentColor' | 'density' | 'textSize'

/**
 * The radio whose value equals the stored setting is checked; a stored value that is not on offer
 * leaves its group without a mark. The shared name makes the browser keep the choices of a group
 * exclusive.
 */
const choice = (name: Look, value: string, settings: PageSettings, label: Html) => html`
  <label class="mw-chip"><input type="radio" name="${name}" value="${value}" ${settings[name] === value && html`checked`}>${label}</label>`

const group = (label: string, choices: readonly Html[]) => html`
  <div class="mw-row" role="radiogroup" aria-label="${label}">${choices}</div>`

/**
 * Languages are listed by their own names, so that somebody who cannot read the present one still
 * finds his. The lang attribute tells screen readers how to pronounce each name.
 */
function languages({ i18n, settings }: ViewModel) {
  const label = i18n.t('settings.language.allLocalesTitle', 'Application language')
  const choices = i18n
    .getAvailableLocales()
    .map(({ value, nativeName }) => choice('locale', value, settings, html`<span lang="${value}">${nativeName}</span>`))
  return html`
    <section class="mw-card">
      <h3 class="mw-card__title">${label}</h3>
      ${group(label, choices)}
    </section>`
}

/**
 * Builds all names and picks one, which keeps every text key written out in full. A new accent
 * color needs a line here, or its chip has no name.
 */
const accentName = (value: string, t: Translate) =>
  ({
    auto: t('settings.appearance.accents.auto', 'As the theme'),
    blue: t('settings.appearance.accents.blue', 'Blue'),
    green: t('settings.appearance.accents.green', 'Green'),
    orange: t('settings.appearance.accents.orange', 'Orange'),
    purple: t('settings.appearance.accents.purple', 'Purple'),
    amber: t('settings.appearance.accents.amber', 'Amber'),
    red: t('settings.appearance.accents.red', 'Red'),
  })[value]

function accents({ i18n: { t }, settings }: ViewModel) {
  const label = t('settings.appearance.accents.title', 'Accent color')
  // The setting is resolved to the theme in force first, because its preview color is needed
  // below.
  const shown = THEME_OPTIONS.find(({ value }) => value === resolveTheme(settings.theme))
  const choices = SETTING_CHOICES.accentColor.map((value) => {
    // An accent without a color of its own in ACCENTS shows the primary color of that theme, so
    // its swatch changes with the theme.
    const swatch = html`<span class="appearance-swatch" style="--swatch: ${ACCENTS[value] ?? shown?.preview.primary}"></span>`
    return choice('accentColor', value, settings, html`${swatch}${accentName(value, t)}`)
  })
  return html`
    <section class="mw-card">
      <h3 class="mw-card__title">${label}</h3>
      ${group(label, choices)}
    </section>`
}

/** What size and density do to a card: a picture, which nobody presses. */
const sample = ({ i18n: { t }, settings }: ViewModel) => html`
  <section class="mw-card mw-card--secondary" inert>
    <h3 class="mw-card__title">${t('settings.appearance.density.previewTitle', 'Density in real components')}</h3>
    <p>${t('settings.appearance.density.previewText', 'Spacing, controls and rows follow the selected density.')}</p>
    <div class="mw-fields">
      <input class="mw-input" value="${t('settings.appearance.density.previewInputValue', 'Sample value')}">
      <select class="mw-input"><option>${t(`settings.appearance.density.${settings.density}`)}</option></select>
    </div>
    <button class="mw-btn mw-btn--primary" type="button">${t('settings.appearance.density.previewButton', 'Preview button')}</button>
    <p><strong>${t('settings.appearance.textSize.preview', 'Preview text sample')}</strong><br>${t('settings.accessibility.colorSafe.description', 'Status labels use text, icons, and borders so information is not carried by color alone.')}</p>
    <div class="mw-row">
      <span class="mw-pill mw-pill--success">${icon(successIcon)}${t('common.status.success', 'Success')}</span>
      <span class="mw-pill mw-pill--warning">${icon(warningIcon)}${t('common.status.warning', 'Warning')}</span>
      <span class="mw-pill mw-pill--danger">${icon(errorIcon)}${t('common.status.error', 'Error')}</span>
    </div>
  </section>`

/**
 * The labels are looked up by keys made from the values, such as settings.appearance.density.
 * followed by the value, and no default text is passed along. A value added to SETTING_CHOICES
 * therefore needs its text in the translations.
 */
function sizes({ i18n: { t }, settings }: ViewModel) {
  const textSize = t('settings.appearance.textSize.title', 'Text size')
  const density = t('settings.appearance.density.title', 'Display density')
  return html`
    <section class="mw-card">
      <h3 class="mw-card__title">${textSize}</h3>
      <p class="mw-muted">${t('settings.appearance.textSize.description', 'Adjust text readability without changing layout density.')}</p>
      ${group(
        textSize,
        SETTING_CHOICES.textSize.map((value) =>
          choice('textSize', value, settings, html`${t(`settings.appearance.textSize.${value}`)}`),
        ),
      )}
    </section>
    <section class="mw-card">
      <h3 class="mw-card__title">${density}</h3>
      <p class="mw-muted">${t('settings.appearance.density.description', 'Compact mode changes spacing and control density, not readability text size.')}</p>
      ${group(
        density,
        SETTING_CHOICES.density.map((value) =>
          choice('density', value, settings, html`${t(`settings.appearance.density.${value}`)}`),
        ),
      )}
    </section>`
}

/**
 * The missing right is looked at first, since advice on choosing is of no use to somebody who
 * cannot. In the web edition the text warns that a choice reaches everybody; on the desktop it
 * just introduces the screen.
 */
function lead({ mayChange, runtime, i18n: { t } }: ViewModel) {
  if (!mayChange) {
    return t(
      'settings.appearance.notYours',
      'Everybody sees Marwen like this. It is changed by whoever may change the settings of all tournaments.',
    )
  }
  return runtime === 'web'
    ? t('settings.appearance.forAll', 'What you choose here shows at once to everybody who opens Marwen.')
    : t('settings.appearance.subtitle', 'Tune the shell look and localization without overcomplicating the cockpit.')
}

/**
 * The disabled fieldset switches off the radio buttons inside it in one go, the theme picker's
 * included, so the single choices need not know about the right. lead tells the reader why.
 */
export const render = (vm: ViewModel): Html => html`
  ${paneHeader(vm.i18n.t('settings.appearance.title', 'Themes, brand and languages'), lead(vm))}
  <fieldset class="appearance" ${!vm.mayChange && html`disabled`}>
    <div class="mw-grid">${languages(vm)}${accents(vm)}<div class="mw-stack">${sizes(vm)}</div>${sample(vm)}</div>
    <section class="mw-card">
      <h3 class="mw-card__title">${vm.i18n.t('settings.appearance.themes.title', 'Choose a theme')}</h3>
      ${renderThemePicker(vm.settings.theme, vm.i18n)}
    </section>
  </fieldset>`

/** The page shows a choice at once, and with it this screen. */
export function bind(pane: HTMLElement, { settingsService }: ViewModel) {
  // The setters are taken off the service and called as members of this table, so they must not
  // depend on "this" being the service. The theme has no chip among the functions above; its key
  // is here for the theme picker.
  const choose: Record<string, (value: string) => unknown> = {
    locale: settingsService.setLocale,
    theme: settingsService.setTheme,
    accentColor: settingsService.setAccentColor,
    textSize: settingsService.setTextSize,
    density: settingsService.setDensity,
  }
  // One listener covers the radio buttons of the whole pane. A radio whose name is missing from
  // the table would throw here, so a new group needs its entry first.
  on(pane, 'change', '[type=radio]', ({ name, value }) => choose[name]!(value))
  // Somebody else may have chosen since the page was opened; that shows all over it.
  settingsService.read().catch(() => {})
}

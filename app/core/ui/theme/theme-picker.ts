/*
 * Builds the radio group in which a theme is chosen, as markup with no listeners: whoever places
 * it must react to the inputs named `theme`. Each option of the catalogue becomes a label with a
 * picture, a name and a description, the texts looked up under its `labelKey`. The option whose
 * value equals `chosen` is checked, so an unknown value leaves none checked.
 */
import { AUTO_THEME_VALUE } from '../../engine/settings/settings'
import type { Translator } from '../../i18n/i18n'
import { type Html, html } from '../html'
import { THEME_OPTIONS, type ThemeOption } from './catalogue'

/** The application in small, in a theme's own colours. */
function miniature({ preview, previewAnimation }: ThemeOption): Html {
  const { bg, surface, surface2, primary, secondary, accent } = preview
  // The names here become custom properties, `bg` turning into `--bg`, so renaming one changes
  // what the miniature's styles can read.
  const colors = { bg, surface, surface2, primary, secondary, accent }
  const style = Object.entries(colors).map(([name, color]) => `--${name}: ${color}`)
  return html`
    <span class="theme-miniature" style="${style.join('; ')}" ${previewAnimation && html`data-animation="${previewAnimation}"`}>
      <span class="theme-miniature__menu"><i></i><i></i><i></i></span>
      <span class="theme-miniature__page"><i></i><i></i><i></i><i></i><i></i></span>
    </span>`
}

/**
 * The assertion holds while `theme-light` and `theme-dark` stay in the table of themes; without
 * them the miniature would fail on reading `preview`.
 */
const optionOf = (value: string) => THEME_OPTIONS.find((option) => option.value === value)!

/** The automatic theme shows both that it stands for. */
const pictureOf = (option: ThemeOption) =>
  option.value === AUTO_THEME_VALUE
    ? [miniature(optionOf('theme-light')), miniature(optionOf('theme-dark'))]
    : miniature(option)

/** All themes to choose from: radio buttons with the name `theme`. */
export const renderThemePicker = (chosen: string, { t }: Translator) => html`
  <div class="theme-picker" role="radiogroup" aria-label="${t('settings.appearance.theme', 'Theme')}">
    ${THEME_OPTIONS.map((option) => {
      const key = `settings.appearance.themes.${option.labelKey}`
      return html`
        <label class="theme-picker__theme">
          <input class="mw-visually-hidden" type="radio" name="theme" value="${option.value}" ${option.value === chosen && html`checked`}>
          <span class="theme-picker__picture" aria-hidden="true">${pictureOf(option)}</span>
          <strong>${t(key, option.labelKey)}</strong>
          <span>${t(`${key}Desc`, option.description)}</span>
        </label>`
    })}
  </div>`

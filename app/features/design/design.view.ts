/*
 * Draws the design page and makes its controls work. render chooses by vm.page between a sample
 * page and the look, which renderLook puts together from token lists and samples. Markup comes
 * first and bind second: spans marked data-token are drawn empty, and bind writes the computed
 * values into them once they are in the document. A changed setting goes to settingsService and
 * not into vm; the settings event then asks for the route again, so the screen is rebuilt with
 * fresh settings. Loading the module also registers the length tokens with the browser.
 */
import type { I18n } from '../../core/i18n/i18n'
import { pageHeader } from '../../core/ui/page-header'
import { writtenForms } from './written.sample'
import './design.css'
import { sendPageEvent } from '../../core/page-events'
import { on, whileShown } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { openChoiceDialog, openConfirmDialog } from '../../core/ui/modal/dialogs'
import { openOnboardingModal } from '../../core/ui/onboarding/onboarding'
import { bindScreenControls } from '../../core/ui/screen-controls/screen-controls'
import type { ThemeOption } from '../../core/ui/theme/catalogue'
import { renderThemePicker } from '../../core/ui/theme/theme-picker'
import type { ToastType } from '../../core/ui/toast/toast.service'
import type { DesignViewModel } from './design.vm'
import * as fieldSample from './field.sample'
import * as formSample from './form.sample'
import * as samples from './samples'
import * as savesSample from './saves.sample'
import * as scoresSample from './scores.sample'
import * as tableSample from './table.sample'
import {
  type ColorToken,
  RADIUS_TOKENS,
  SEMANTIC_COLOR_TOKENS,
  SHADOW_TOKENS,
  SPACE_TOKENS,
  STATUS_COLOR_TOKENS,
  TARGET_COLOR_TOKENS,
  TYPE_SCALE_TOKENS,
} from './tokens'

export { createDesignViewModel as createViewModel } from './design.vm'

// Told that they are lengths, the browser gives their final values instead of the sums they are made of.
for (const name of [...TYPE_SCALE_TOKENS, ...SPACE_TOKENS]) {
  // The browser throws when a name is registered twice, so this belongs at module level, where it
  // runs once per page load, and not in render or bind. It also means that no name may stand in
  // both token lists.
  CSS.registerProperty({ name, syntax: '<length>', inherits: true, initialValue: '0px' })
}

/**
 * An empty note is falsy, so the header then holds the title alone and no empty paragraph.
 */
const section = (title: string, content: Html, note = '') => html`
  <section class="mw-card">
    <header class="mw-card__header">
      <h2 class="mw-card__title">${title}</h2>
      ${note && html`<p class="mw-card__note">${note}</p>`}
    </header>
    ${content}
  </section>`

/**
 * Stays empty until bind finds it by data-token and fills in the value. Markup that uses it
 * outside the container given to bind would show nothing.
 */
const resolved = (token: string) => html`<span class="mw-muted mw-num" data-token="${token}"></span>`

/**
 * The chip refers to the token through var(), so the browser colours it by the active theme, while
 * the text beside it is a value read once by bind.
 */
const swatches = (tokens: ColorToken[], { t }: I18n) => html`
  <ul class="mw-grid design-swatches">
    ${tokens.map(
      ({ token, label, labelFallback }) => html`
        <li class="design-swatch">
          <span class="design-swatch__chip" style="background: var(${token})"></span>
          <strong>${t(label, labelFallback)}</strong>
          <code>${token}</code>
          ${resolved(token)}
        </li>`,
    )}
  </ul>`

/**
 * The labelKey serves twice, as the end of the translation key and as the fallback, so a theme
 * without a translation still shows a name.
 */
const themeName = (theme: ThemeOption, { t }: I18n) => t(`settings.appearance.themes.${theme.labelKey}`, theme.labelKey)

/**
 * Built once when the module loads, which works because it holds no translated text. A label added
 * here would need t, and so a function like swatches.
 */
const typeScale = html`
  <ul class="design-scale">
    ${TYPE_SCALE_TOKENS.map(
      (token) => html`<li><span style="font-size: var(${token})">Aa</span><code>${token}</code>${resolved(token)}</li>`,
    )}
  </ul>`

const spacingScale = html`
  <ul class="design-scale">
    ${SPACE_TOKENS.map(
      (token) =>
        html`<li><span class="design-bar" style="width: var(${token})"></span><code>${token}</code>${resolved(token)}</li>`,
    )}
  </ul>`

/**
 * property is the CSS property that the token is tried on: "border-radius" for the radius tokens,
 * "box-shadow" for the shadows. It goes straight into the style attribute, so it must be a valid
 * property name.
 */
const squares = (tokens: string[], property: string) => html`
  <ul class="mw-grid design-squares">
    ${tokens.map((token) => html`<li><span style="${property}: var(${token})"></span><code>${token}</code></li>`)}
  </ul>`

/**
 * The role becomes the data-role by which bind finds the select again, so a new role needs a
 * handler there. If selected equals none of the values, no option is marked and the browser shows
 * the first one.
 */
function picker(role: string, label: string, options: [value: string, label: string][], selected: string) {
  return html`
    <label class="mw-field">
      <span class="mw-field__label">${label}</span>
      <select class="mw-input" data-role="${role}">
        ${options.map(([value, name]) => html`<option value="${value}" ${value === selected && html`selected`}>${name}</option>`)}
      </select>
    </label>`
}

function toolbar({ i18n, settings, themeOptions, densityOptions, textSizeOptions }: DesignViewModel) {
  const { t } = i18n
  // Makes the pairs that picker takes. For area "density", the option "compact" is looked up as
  // settings.appearance.density.compact, with "compact" itself as the fallback.
  const labelled = (area: string, options: string[]) =>
    options.map((option): [string, string] => [option, t(`settings.appearance.${area}.${option}`, option)])
  return html`
    <div class="mw-fields design-toolbar">
      ${picker(
        'theme',
        t('design.toolbar.theme', 'Theme'),
        themeOptions.map((theme) => [theme.value, themeName(theme, i18n)]),
        settings.theme,
      )}
      ${picker('density', t('design.toolbar.density', 'Density'), labelled('density', densityOptions), settings.density)}
      ${picker('text-size', t('design.toolbar.textSize', 'Text size'), labelled('textSize', textSizeOptions), settings.textSize)}
    </div>`
}

/** Controls in use, each kind on a page of its own; that of the table is as wide and as high as the window. */
const PAGES = {
  forms: formSample,
  table: tableSample,
  scores: scoresSample,
  field: fieldSample,
  saves: savesSample,
}

function pageLinks({ i18n: { t }, page }: DesignViewModel) {
  // Apart from the empty name, which stands for the look, these keys have to match those of PAGES:
  // a link with a name that PAGES lacks would lead to the look.
  const pages = {
    '': t('design.pages.look', 'Look'),
    forms: t('design.pages.forms', 'Forms'),
    table: t('design.pages.table', 'Table'),
    scores: t('design.pages.scores', 'Scores'),
    field: t('design.pages.field', 'Field'),
    saves: t('design.pages.saves', 'Saves'),
  }
  // The empty name adds no query, so the look links to #/design and the forms to
  // #/design?page=forms. That name also equals the view model's default page, which marks the
  // first tab when the address names none.
  return html`
    <nav class="mw-tabs">
      ${Object.entries(pages).map(
        ([name, label]) =>
          html`<a class="mw-tabs__tab" href="#/design${name && `?page=${name}`}" ${name === page && html`aria-current="page"`}>${label}</a>`,
      )}
    </nav>`
}

/**
 * Drawn on every page of the screen, so its toast button is there even where the look's samples
 * are not; bind therefore attaches the toast handler whichever page is shown.
 */
const header = ({ i18n: { t } }: DesignViewModel) =>
  pageHeader({
    actions: html`<button class="mw-btn mw-btn--secondary" type="button" data-toast="info">${t('design.sample.secondaryAction', 'Secondary action')}</button>`,
    help: {
      label: t('design.header.help', 'How a screen begins'),
      text: t(
        'design.header.text',
        'pageHeader draws this header, and competitionPage one with the padlock of what the screen writes. Lists take mw-page--wide, or mw-page--full where they fill the window.',
      ),
    },
    title: t('design.title', 'Marwen design tokens'),
    lead: html`${t('design.subtitle', 'The one visual reference that every screen converges to, drawn live from the styles of the application.')} ${t('design.eyebrow', 'Dev only — never shipped in a release')}.`,
  })

export function render(vm: DesignViewModel): Html {
  // The cast only quiets the compiler: vm.page comes from the address and may be empty or name no
  // page, which is why the result is tested before use.
  const page = PAGES[vm.page as keyof typeof PAGES]
  if (!page) return renderLook(vm)
  // Sample pages get the header and the tabs but not the toolbar; the table's page alone takes the
  // full width.
  return html`
    <div class="mw-page ${page === tableSample && 'mw-page--full'}">
      ${header(vm)}
      ${pageLinks(vm)}
      ${page.render(vm)}
    </div>`
}

/**
 * The theme picker and the toolbar both start from vm.settings.theme, so they agree when drawn.
 * Samples that bring their own frame, such as the table and the list, are placed without section.
 */
function renderLook(vm: DesignViewModel): Html {
  const { t } = vm.i18n
  return html`
    <div class="mw-page">
      ${header(vm)}
      ${pageLinks(vm)}
      ${toolbar(vm)}
      <div class="mw-grid design-halves">
        ${section(t('design.sections.written', 'How things are written'), writtenForms(vm.i18n))}
        ${section(t('design.sections.empty', 'Nothing there yet'), samples.empty(t))}
      </div>
      ${section(
        t('design.sections.semanticColors', 'Semantic colors (active theme)'),
        swatches(SEMANTIC_COLOR_TOKENS, vm.i18n),
        t('design.sections.semanticColorsNote', 'These are the tokens components should use — never a raw hex value.'),
      )}
      ${section(t('design.sections.statusColors', 'Status colors'), swatches(STATUS_COLOR_TOKENS, vm.i18n))}
      ${section(
        t('design.sections.targetColors', 'Target colors'),
        swatches(TARGET_COLOR_TOKENS, vm.i18n),
        t('design.sections.targetColorsNote', 'For targets and scores alone, the same in every theme.'),
      )}
      ${section(
        t('design.sections.themes', 'All themes'),
        renderThemePicker(vm.settings.theme, vm.i18n),
        t('design.sections.themesNote', 'Every theme available in Settings → Appearance, side by side.'),
      )}
      <div class="mw-grid design-halves">
        ${section(t('design.sections.typography', 'Typography scale'), typeScale)}
        ${section(t('design.sections.spacing', 'Spacing scale'), spacingScale)}
        ${section(t('design.sections.radius', 'Corner radius'), squares(RADIUS_TOKENS, 'border-radius'))}
        ${section(t('design.sections.shadows', 'Shadows'), squares(SHADOW_TOKENS, 'box-shadow'))}
      </div>
      ${section(t('design.sections.buttons', 'Buttons'), samples.buttons(t))}
      ${section(t('design.sections.formControls', 'Form controls'), samples.formControls(t))}
      ${section(t('design.sections.badges', 'Pills & badges'), samples.badges(t))}
      ${section(t('design.sections.cards', 'Cards'), samples.cards)}
      ${section(t('design.sections.navigation', 'Tabs, filters and menus'), samples.navigation(t))}
      ${samples.screenControls(t)}
      ${samples.table(t)}
      ${section(t('design.sections.notices', 'Notices'), samples.notices(t))}
      <div class="mw-grid design-halves">
        ${samples.list(t)}
        ${section(t('design.sections.loading', 'Loading'), samples.loading(t))}
        <div class="mw-grid design-halves">
          ${section(t('design.sections.help', 'Help'), samples.help(t))}
          ${section(t('design.sections.dialogs', 'Dialogs and toasts'), samples.dialogs(t))}
        </div>
      </div>
    </div>`
}

/**
 * Call it after the markup of render is in the container, with the same vm. The handlers below are
 * attached on each page, also where nothing matches their selectors.
 */
export function bind(container: HTMLElement, vm: DesignViewModel) {
  // The look has no entry in PAGES, so the optional call does nothing for it.
  PAGES[vm.page as keyof typeof PAGES]?.bind(container, vm)

  const { i18n, settingsService, toastService } = vm
  // Read from the body, so the values include what the active theme sets at that level or above.
  // The style object is fetched once and serves all the tokens.
  const values = getComputedStyle(document.body)
  for (const element of container.querySelectorAll<HTMLElement>('[data-token]')) {
    // Spaces around a custom property's value can be part of what the browser returns, so they are
    // cut off.
    element.textContent = values.getPropertyValue(element.dataset.token!).trim()
  }
  // Another look has other values.
  whileShown(container, window, 'marwen:settings-changed', () => sendPageEvent('marwen:route-retry'))

  bindScreenControls(container)
  // Two controls set the theme, the toolbar's select and the picker's radio buttons; both carry
  // the theme in value, so one handler serves them.
  on(container, 'change', '[data-role=theme], [name=theme]', ({ value }) => settingsService.setTheme(value))
  on(container, 'change', '[data-role=density]', ({ value }) => settingsService.setDensity(value))
  on(container, 'change', '[data-role=text-size]', ({ value }) => settingsService.setTextSize(value))

  const { t } = i18n
  // The attribute names the method to call: data-toast="info" calls toastService.info. A value
  // that is no ToastType gets past the cast and fails on the click.
  on(container, 'click', '[data-toast]', (button) =>
    toastService[button.dataset.toast as ToastType](t('design.sample.complete', 'All scores of the morning are in.')),
  )
  // The answer is not used, so confirming deletes nothing.
  on(container, 'click', '[data-role=ask]', () =>
    openConfirmDialog({
      i18n,
      title: t('design.sample.askTitle', 'Delete the morning session?'),
      message: t('design.sample.askMessage', 'Its 48 archers lose their targets and scores. This cannot be undone.'),
      confirmLabel: t('design.sample.delete', 'Delete'),
      danger: true,
      requireText: t('design.sample.morning', 'Morning'),
    }),
  )
  // The view model carries services that this screen does not use itself, and is handed on whole
  // here; force is added on top of it.
  on(container, 'click', '[data-role=onboarding]', () => openOnboardingModal({ ...vm, force: true }))
  // As with the confirmation, the choice and the reason lead to nothing here.
  on(container, 'click', '[data-role=choose]', () =>
    openChoiceDialog({
      i18n,
      title: t('design.sample.chooseTitle', 'Two archers stand on target 1A'),
      choices: [
        { label: t('design.sample.chooseSwap', 'Swap them'), value: 'swap' },
        {
          label: t('design.sample.chooseMove', 'Move the second one'),
          description: t('design.sample.chooseMoveNote', 'To the next free place of the same face'),
          value: 'move',
        },
      ],
      note: { label: t('design.sample.chooseReason', 'Reason') },
    }),
  )
}

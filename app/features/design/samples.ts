/*
 * Builds the markup of a design page's samples, one group of controls at a time. Nearly every
 * export takes the translate function and returns markup, so a change of language means calling it
 * again. Nothing here listens to events: pressed, selected and open states are fixed in the
 * markup, and buttons that should act carry data attributes for others to bind. The table and the
 * list draw on the same few archers, so a change to those shows in both.
 */
import chevron from 'lucide-static/icons/chevron-down.svg?raw'
import check from 'lucide-static/icons/circle-check.svg?raw'
import cross from 'lucide-static/icons/circle-x.svg?raw'
import copy from 'lucide-static/icons/copy.svg?raw'
import ellipsis from 'lucide-static/icons/ellipsis-vertical.svg?raw'
import funnel from 'lucide-static/icons/funnel.svg?raw'
import info from 'lucide-static/icons/info.svg?raw'
import pencil from 'lucide-static/icons/pencil.svg?raw'
import plus from 'lucide-static/icons/plus.svg?raw'
import magnifier from 'lucide-static/icons/search.svg?raw'
import bin from 'lucide-static/icons/trash-2.svg?raw'
import warning from 'lucide-static/icons/triangle-alert.svg?raw'
import type { Translate } from '../../core/i18n/i18n'
import { emptyState } from '../../core/ui/empty-state'
import { helpTooltipMarkup } from '../../core/ui/help-tooltip/help-tooltip'
import { html } from '../../core/ui/html'
import { icon, renderIcon } from '../../core/ui/icons/icons'

/** A line of the sample table: names stay as they are in every language. */
const ARCHERS = [
  { name: 'Léa Marchand', club: 'Arc Club du Vallon', target: '1A', score: 642, tens: 31, state: 'success' },
  { name: 'Tom Becker', club: 'Bogenfreunde Birkenau', target: '1B', score: 638, tens: 28, state: 'warning' },
  { name: 'Inès Roussel', club: 'Archers du Lac', target: '1C', score: 629, tens: 27, state: 'success' },
  { name: 'Jonas van der Veen', club: 'De Vrije Schutters', target: '2A', score: 571, tens: 12, state: 'danger' },
]

/**
 * Shows each kind of button beside its special states. The busy one has `aria-busy` but no
 * `disabled`, so its markup alone still lets it take the focus and a press from the keyboard,
 * unlike its disabled neighbour. The button with only an icon needs its `aria-label`, as it has no
 * text to be named by.
 */
export const buttons = (t: Translate) => html`
  <div class="mw-row">
    <button class="mw-btn mw-btn--primary" type="button">${t('design.sample.primaryAction', 'Primary action')}</button>
    <button class="mw-btn mw-btn--secondary" type="button">${t('design.sample.secondaryAction', 'Secondary action')}</button>
    <button class="mw-btn mw-btn--ghost" type="button">${t('design.sample.ghostAction', 'Ghost action')}</button>
    <button class="mw-btn mw-btn--danger" type="button">${t('design.sample.dangerAction', 'Dangerous action')}</button>
    <button class="mw-btn mw-btn--primary" type="button" disabled>${t('design.sample.disabled', 'Disabled')}</button>
    <button class="mw-btn mw-btn--primary" type="button" aria-busy="true">${t('design.sample.busy', 'Saving')}</button>
  </div>
  <div class="mw-row">
    <button class="mw-btn mw-btn--secondary" type="button">${icon(plus)}${t('design.sample.addArcher', 'Add an archer')}</button>
    <button class="mw-btn mw-btn--secondary mw-btn--small" type="button">${t('design.sample.small', 'Small')}</button>
    <button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" aria-label="${t('design.sample.more', 'More')}">${icon(ellipsis)}</button>
  </div>`

/**
 * Each label wraps its control, which ties the two together without ids, so the samples can't
 * clash with ids elsewhere on the page. The hint and the error stand inside the label too, and so
 * become part of the control's name.
 */
export const formControls = (t: Translate) => {
  // Looked up once for three uses: as a placeholder in the text input and the textarea, and as the
  // real value of the disabled input.
  const placeholder = t('design.sample.placeholder', 'Placeholder')
  // The two radio buttons share the name "design-radio", which is what makes one go off when the
  // other is chosen. Rendering this group twice outside a form would join all four into one group.
  // The refused input is marked by `aria-invalid`, and its message uses the same key as the
  // licence field of the form sample, so the wording has to match in both.
  return html`
    <div class="mw-fields">
      <label class="mw-field">
        <span class="mw-field__label">${t('design.sample.textInput', 'Text input')}</span>
        <input class="mw-input" placeholder="${placeholder}">
        <span class="mw-field__hint">${t('design.sample.hint', 'A hint says what the name cannot.')}</span>
      </label>
      <label class="mw-field">
        <span class="mw-field__label">${t('design.sample.refused', 'Refused input')}</span>
        <input class="mw-input" value="12-34" aria-invalid="true">
        <span class="mw-field__error">${t('design.sample.error', 'A licence has seven digits and a letter.')}</span>
      </label>
      <label class="mw-field">
        <span class="mw-field__label">${t('design.sample.select', 'Select')}</span>
        <select class="mw-input">
          <option>${t('design.sample.optionA', 'Option A')}</option>
          <option>${t('design.sample.optionB', 'Option B')}</option>
        </select>
      </label>
      <label class="mw-field">
        <span class="mw-field__label">${t('design.sample.fileInput', 'File input')}</span>
        <input class="mw-input" type="file">
      </label>
      <label class="mw-field">
        <span class="mw-field__label">${t('design.sample.disabled', 'Disabled')}</span>
        <input class="mw-input" value="${placeholder}" disabled>
      </label>
      <label class="mw-field mw-field--wide">
        <span class="mw-field__label">${t('design.sample.textarea', 'Textarea')}</span>
        <textarea class="mw-input" rows="3" placeholder="${placeholder}"></textarea>
      </label>
    </div>
    <div class="mw-row design-checks">
      <label class="mw-check"><input type="checkbox" checked>${t('design.sample.checkbox', 'Checkbox')}</label>
      <label class="mw-check"><input type="radio" name="design-radio" checked>${t('design.sample.optionA', 'Option A')}</label>
      <label class="mw-check"><input type="radio" name="design-radio">${t('design.sample.optionB', 'Option B')}</label>
      <label class="mw-check"><input type="checkbox" role="switch" checked>${t('design.sample.switch', 'Switch')}</label>
      <label class="mw-check"><input type="checkbox" disabled>${t('design.sample.disabled', 'Disabled')}</label>
    </div>`
}

/**
 * The endings success, warning and danger are also the values of `state` in the sample archers:
 * the table builds its pill classes from them. Renaming one of these classes therefore has to
 * reach the table's data as well.
 */
export const badges = (t: Translate) => html`
  <div class="mw-row">
    <span class="mw-pill">${t('design.sample.default', 'Default')}</span>
    <span class="mw-pill mw-pill--secondary">${t('design.sample.secondary', 'Secondary')}</span>
    <span class="mw-pill mw-pill--accent">${t('design.sample.accent', 'Accent')}</span>
    <span class="mw-pill mw-pill--success">${t('design.sample.success', 'Success')}</span>
    <span class="mw-pill mw-pill--warning">${t('design.sample.warning', 'Warning')}</span>
    <span class="mw-pill mw-pill--danger">${t('design.sample.danger', 'Danger')}</span>
  </div>`

/**
 * A constant and not a function, as it shows class names only and has nothing to translate. The
 * empty variant gives the plain card, because `variant &&` then adds no second class. With
 * "--secondary" the element has both `mw-card` and `mw-card--secondary`, while the text inside
 * shows just the latter.
 */
export const cards = html`
  <div class="mw-grid">
    ${['', '--secondary', '--accent'].map(
      (variant) => html`<div class="mw-card ${variant && `mw-card${variant}`}"><code>mw-card${variant}</code></div>`,
    )}
  </div>`

/**
 * Tabs, a toolbar and a menu in their resting state. The tabs tell which is chosen by
 * `aria-selected`, the chips and segments by `aria-pressed`, so styles or scripts that look for
 * one will not find the other.
 */
export const navigation = (t: Translate) => {
  // Both words appear twice, on the tabs and on the chips, and are looked up once so that the two
  // stay alike.
  const [morning, afternoon] = [t('design.sample.morning', 'Morning'), t('design.sample.afternoon', 'Afternoon')]
  return html`
    <div class="mw-tabs" role="tablist">
      <button class="mw-tabs__tab" type="button" role="tab" aria-selected="true">${morning}<span class="mw-pill">48</span></button>
      <button class="mw-tabs__tab" type="button" role="tab" aria-selected="false">${afternoon}</button>
    </div>
    <div class="mw-toolbar">
      <label class="mw-search">
        ${icon(magnifier)}
        <input class="mw-input" type="search" placeholder="${t('design.sample.search', 'Search archers')}">
      </label>
      <button class="mw-chip" type="button" aria-pressed="true">${morning}</button>
      <button class="mw-chip" type="button" aria-pressed="false">${afternoon}</button>
      <div class="mw-toolbar__end">
        <div class="mw-segments">
          <button type="button" aria-pressed="true">${t('design.sample.list', 'List')}</button>
          <button type="button" aria-pressed="false">${t('design.sample.field', 'Field')}</button>
        </div>
      </div>
    </div>
    <div class="mw-menu design-menu">
      <button class="mw-menu__item" type="button">${icon(pencil)}${t('design.sample.rename', 'Rename')}</button>
      <button class="mw-menu__item" type="button">${icon(copy)}${t('design.sample.duplicate', 'Duplicate')}</button>
      <hr>
      <button class="mw-menu__item mw-menu__item--danger" type="button">${icon(bin)}${t('design.sample.delete', 'Delete')}</button>
    </div>`
}

/**
 * A toolbar whose details sit in popovers. Every popover starts with `hidden` and its button with
 * `aria-expanded="false"`; whatever opens one has to change both, or screen readers are told the
 * wrong state.
 */
export const screenControls = (t: Translate) => {
  // The morning names the session button as well as its chip. The button shows the chosen session,
  // so it has to agree with the chip that is pressed.
  const [morning, afternoon] = [t('design.sample.morning', 'Morning'), t('design.sample.afternoon', 'Afternoon')]
  // Built once and placed twice: openly in the row and again in the popover behind the short
  // summary.
  const figures = html`
    <span><strong>48</strong> ${t('design.sample.registered', 'registered')}</span>
    <span><strong>3</strong> ${t('design.sample.withoutTarget', 'without a target')}</span>`
  // The summary "48 / 3" is written out by hand. It repeats the two numbers in `figures`, so a
  // change there has to be made here too. The filter button holds only an icon and a dot, which is
  // why it carries an `aria-label`.
  return html`
    <div class="mw-screen-controls">
      <div class="msc-row">
        <label class="mw-search">
          ${icon(magnifier)}
          <input class="mw-input" type="search" placeholder="${t('design.sample.search', 'Search archers')}">
        </label>
        <div class="msc-controls">
          <div class="msc-stats">${figures}</div>
          <div class="msc-popover-wrap">
            <button class="mw-btn mw-btn--secondary msc-stats-summary msc-stats-summary--attention" type="button" aria-expanded="false">48 / 3</button>
            <div class="msc-popover" hidden>${figures}</div>
          </div>
          <div class="msc-popover-wrap">
            <button class="mw-btn mw-btn--secondary" type="button" aria-expanded="false">${morning}${icon(chevron)}</button>
            <div class="msc-popover" hidden>
              <p class="msc-popover__title">${t('design.sample.session', 'Session')}</p>
              <div class="msc-chip-group">
                <button class="mw-chip" type="button" aria-pressed="true">${morning}</button>
                <button class="mw-chip" type="button" aria-pressed="false">${afternoon}</button>
              </div>
            </div>
          </div>
          <div class="msc-popover-wrap msc-popover-wrap--hover">
            <button class="mw-btn mw-btn--secondary mw-btn--icon" type="button" aria-expanded="false" aria-label="${t('design.sample.filter', 'Filter')}">${icon(funnel)}<span class="msc-badge-dot"></span></button>
            <div class="msc-popover" hidden>
              <p class="msc-popover__title">${t('design.sample.filter', 'Filter')}</p>
              <label class="mw-check"><input type="checkbox" checked>${t('design.sample.withoutTarget', 'without a target')}</label>
            </div>
          </div>
          <button class="mw-btn mw-btn--primary msc-primary" type="button">${icon(plus)}<span class="msc-primary__label">${t('design.sample.addArcher', 'Add an archer')}</span></button>
        </div>
      </div>
    </div>`
}

/**
 * The word "Target" is used both as the text beside the tooltip and as its title, from one key.
 * The explanation fits the places in the sample data: "2A" is butt 2, place A.
 */
export const help = (t: Translate) => html`
  <div class="mw-row">
    ${t('design.sample.target', 'Target')}
    ${helpTooltipMarkup({
      label: t('design.sample.help', 'Help'),
      title: t('design.sample.target', 'Target'),
      text: t('design.sample.helpText', 'The number of the butt, then the letter of the archer’s place on it.'),
    })}
  </div>`

/**
 * Column names are prepared first, then used for the head and again on the cells of each row. The
 * heading "10" stays a literal, since a number reads the same in every language; the figures
 * beneath it come from `tens`.
 */
export const table = (t: Translate) => {
  // One `state` does two jobs: it picks the words here and ends the class of the pill. An archer
  // with "warning" shows "To pay" in `mw-pill--warning`. A new state in the data needs an entry
  // here, or its pill has no words.
  const states: Record<string, string> = {
    success: t('design.sample.present', 'Present'),
    warning: t('design.sample.toPay', 'To pay'),
    danger: t('design.sample.withdrawn', 'Withdrawn'),
  }
  // Club and state are repeated as `data-label` on their cells, so that a cell can tell its column
  // without the head. The archer's name needs none, being the row's own heading.
  const [archer, club, state] = [
    t('design.sample.archer', 'Archer'),
    t('design.sample.club', 'Club'),
    t('design.sample.state', 'State'),
  ]
  // Serve as heading and as `data-label`, like the names above.
  const [target, score] = [t('design.sample.target', 'Target'), t('design.sample.score', 'Score')]
  // Index 1 marks the second row as selected, here Tom Becker, to show that look among plain rows.
  // It goes by position: putting another archer first moves the mark to someone else. The classes
  // `mw-num` on a heading and on its cells belong together.
  return html`
    <section class="mw-card mw-card--flush">
      <header class="mw-card__header">
        <h2 class="mw-card__title">${t('design.sections.table', 'Table')}</h2>
      </header>
      <table class="mw-table">
        <thead>
          <tr>
            <th>${archer}</th><th>${club}</th><th>${state}</th><th>${target}</th>
            <th class="mw-num">${score}</th><th class="mw-num">10</th>
          </tr>
        </thead>
        <tbody>
          ${ARCHERS.map(
            (row, index) => html`
              <tr ${index === 1 && html`aria-selected="true"`}>
                <th scope="row">${row.name}</th>
                <td data-label="${club}">${row.club}</td>
                <td data-label="${state}"><span class="mw-pill mw-pill--${row.state}">${states[row.state]}</span></td>
                <td data-label="${target}">${row.target}</td>
                <td class="mw-num" data-label="${score}">${row.score}</td>
                <td class="mw-num" data-label="10">${row.tens}</td>
              </tr>`,
          )}
        </tbody>
      </table>
    </section>`
}

/**
 * One notice of each kind. The icon comes with the colour, so the kind does not hang on colour
 * alone. The text of the first has the same key as the error the form sample throws when saving is
 * refused; both fallbacks should stay the same.
 */
export const notices = (t: Translate) => html`
  <div class="mw-stack">
    <p class="mw-alert mw-alert--info">${icon(info)}${t('design.sample.locked', 'This phase is locked: it can be read, not changed.')}</p>
    <p class="mw-alert mw-alert--success">${icon(check)}${t('design.sample.complete', 'All scores of the morning are in.')}</p>
    <p class="mw-alert mw-alert--warning">${icon(warning)}${t('design.sample.unassigned', 'Three archers have no target yet.')}</p>
    <p class="mw-alert mw-alert--danger">${icon(cross)}${t('design.sample.unreadable', 'The list could not be read. Save it as CSV, then choose it again.')}</p>
  </div>`

/**
 * Takes the first three archers, which leaves out the fourth, marked "danger" and shown as
 * withdrawn in the table. The list has no room for a state, so reordering the data could bring in
 * a withdrawn archer with nothing to show it.
 */
export const list = (t: Translate) => html`
  <section class="mw-card mw-card--flush">
    <header class="mw-card__header">
      <h2 class="mw-card__title">${t('design.sections.list', 'List')}</h2>
    </header>
    <ul class="mw-list">
      ${ARCHERS.slice(0, 3).map(
        ({ name, club, target }) => html`
          <li class="mw-list__item">
            ${renderIcon('account')}
            <span class="mw-list__text">
              <span class="mw-list__title">${name}</span>
              <span class="mw-list__note">${club}</span>
            </span>
            ${target}
          </li>`,
      )}
    </ul>
  </section>`

/**
 * The grey bars are hidden from screen readers, which get the words "Loading…" instead. The bars
 * differ in width to look like lines of text. The progress element has no `max`, so it counts up
 * to 1 and 0.6 fills 60 percent.
 */
export const loading = (t: Translate) => html`
  <div aria-hidden="true">
    <span class="mw-skeleton" style="width: 40%"></span>
    <span class="mw-skeleton"></span>
    <span class="mw-skeleton" style="width: 75%"></span>
  </div>
  <p class="mw-waiting">${t('shell.routeLoading', 'Loading…')}</p>
  <progress class="mw-progress" value="0.6"></progress>`

/**
 * Hands the parts to `emptyState` and leaves the layout to it. `renderIcon` takes an icon by name,
 * whereas `icon` elsewhere in these samples is given an imported drawing. The action is ready
 * markup, so the button's kind and text are settled here; it has no data attribute, and so nothing
 * to be found by but its classes.
 */
export const empty = (t: Translate) =>
  emptyState({
    icon: renderIcon('archers'),
    level: 3,
    title: t('design.sample.noArchers', 'No archers yet'),
    text: t('design.sample.noArchersText', 'Add them one by one, or import the list that the clubs sent you.'),
    action: html`<button class="mw-btn mw-btn--primary" type="button">${t('design.sample.addArcher', 'Add an archer')}</button>`,
  })

/**
 * The buttons do nothing by themselves: `data-role` and `data-toast` are what a handler has to
 * look for. The last four take their text from keys put together at run time, such as
 * `toast.title.error`. These pass no English fallback, unlike the other texts here, and a search
 * for the full key won't lead to this line. A fifth type needs its title among the translations
 * first.
 */
export const dialogs = (t: Translate) => html`
  <div class="mw-row">
    <button class="mw-btn mw-btn--secondary" type="button" data-role="ask">${t('design.sample.ask', 'Ask')}</button>
    <button class="mw-btn mw-btn--secondary" type="button" data-role="choose">${t('design.sample.choose', 'Offer a choice')}</button>
    <button class="mw-btn mw-btn--secondary" type="button" data-role="onboarding">${t('onboarding.eyebrow', 'First steps')}</button>
  </div>
  <div class="mw-row">
    ${['success', 'info', 'warning', 'error'].map(
      (type) =>
        html`<button class="mw-btn mw-btn--secondary" type="button" data-toast="${type}">${t(`toast.title.${type}`)}</button>`,
    )}
  </div>`

/*
 * Draws the printout sections from the view model's state and turns clicks and input back into
 * calls on it. A section of type scorecards becomes a form, another one a row of buttons. Markup
 * and handlers meet only in data attributes and field names, so renaming one means changing its
 * selector as well. Mounting sets the listeners on the root first and then starts the load.
 */
import type { ModuleBridgeContext } from '../../../../core/modules/bridge/module-bridge'
import type { PrintoutSection } from '../../../../core/modules/bridge/printouts'
import { mountPage, type PagePlace } from '../../../../core/modules/module-kit'
import { on } from '../../../../core/ui/dom'
import { type Html, html } from '../../../../core/ui/html'
import { renderIcon } from '../../../../core/ui/icons/icons'
import { pageHeader } from '../../../../core/ui/page-header'
import { distancesUpTo, type PrintsAdapterViewModel, SCORECARD_MODES } from '../../application/prints-adapter.vm'

/**
 * `data` is a whole attribute, such as data-mode="blank", and so comes as Html rather than as
 * text.
 */
const button = (data: Html, label: string): Html =>
  html`<button class="mw-btn mw-btn--secondary" type="button" ${data}>${renderIcon('prints', { size: 20 })}${label}</button>`

/**
 * The label wraps its control, which ties the two together without an id.
 */
const field = (label: string, control: Html): Html =>
  html`<label class="mw-field"><span class="mw-field__label">${label}</span>${control}</label>`

function renderScorecards(
  { sessions = [], numDistances }: PrintoutSection,
  vm: PrintsAdapterViewModel,
  app: ModuleBridgeContext,
) {
  const { t } = app
  // The form keeps its choices as text, so a session's order is compared as String(order): 2
  // matches "2". An empty session stands for all of them.
  const { session, from, to, noEmpty, distances } = vm.state.scorecardForm
  return html`
    <p class="mw-muted">${t('printsAdapter.scorecards.help', 'The score cards of a session, or of some targets.')}</p>
    <div class="mw-fields">
      ${field(
        t('printsAdapter.scorecards.session', 'Session'),
        html`
          <select class="mw-input" name="session">
            <option value="">${t('printsAdapter.scorecards.allSessions', 'All sessions')}</option>
            ${sessions.map(({ order, label }) => html`<option value="${order}" ${String(order) === session && html`selected`}>${label}</option>`)}
          </select>`,
      )}
      ${field(t('printsAdapter.scorecards.targetsFrom', 'From target'), html`<input class="mw-input" type="number" min="1" name="from" value="${from}">`)}
      ${field(t('printsAdapter.scorecards.targetsTo', 'To target'), html`<input class="mw-input" type="number" min="1" name="to" value="${to}">`)}
    </div>
    <fieldset class="mw-row">
      <legend class="mw-field__label">${t('printsAdapter.scorecards.distances', 'Distances')}</legend>
      ${distancesUpTo(numDistances).map((distance) => html`<label class="mw-check"><input type="checkbox" name="distances" value="${distance}" ${distances.includes(distance) && html`checked`}>D${distance}</label>`)}
    </fieldset>
    <label class="mw-check"><input type="checkbox" name="noEmpty" ${noEmpty && html`checked`}>${t('printsAdapter.scorecards.noEmpty', 'Without empty targets')}</label>
    <div class="mw-row">
      ${button(html`data-mode="standard"`, t('printsAdapter.actions.scorecard', 'Score cards'))}
      ${button(html`data-mode="blank"`, t('printsAdapter.actions.blankScorecard', 'Blank score cards'))}
      ${button(html`data-mode="filled"`, t('printsAdapter.actions.filledScorecard', 'Filled score cards'))}
    </div>`
}

function renderSection(section: PrintoutSection, vm: PrintsAdapterViewModel, app: ModuleBridgeContext): Html {
  const { id, label, type, items = [] } = section
  // The set names the closed sections, so one that is not in it is open.
  const isOpen = !vm.state.collapsedSections.has(id)
  return html`
    <section class="mw-card">
      <h2><button class="prints-adapter-toggle" type="button" data-section="${id}" aria-expanded="${String(isOpen)}"><span>${label}</span><span aria-hidden="true">${isOpen ? '−' : '+'}</span></button></h2>
      ${
        isOpen &&
        (type === 'scorecards'
          ? renderScorecards(section, vm, app)
          : html`<div class="mw-row">${items.map((item) => button(html`data-printout="${item.id}"`, item.label ?? ''))}</div>`)
      }
    </section>`
}

/**
 * The three parts depend on separate fields, so a notice or an error can stand above sections that
 * are already there. Before the first data, the sections are simply left out.
 */
export function buildHtml(vm: PrintsAdapterViewModel, app: ModuleBridgeContext): Html {
  const { t } = app
  const { isLoading, error, data } = vm.state
  return html`
    <div class="mw-page">
      ${pageHeader({
        title: t('printsAdapter.title', 'Ianseo printouts'),
        lead: t('printsAdapter.description', 'What Ianseo prints, each in a window.'),
      })}
      ${isLoading && html`<p class="mw-card" role="status">${t('printsAdapter.loading', 'Reading the printouts …')}</p>`}
      ${error && html`<p class="mw-alert mw-alert--danger" role="alert">${error}</p>`}
      ${data?.sections.map((section) => renderSection(section, vm, app))}
    </div>`
}

export const mountPrintsAdapterPage = (place: PagePlace<PrintsAdapterViewModel>) =>
  mountPage(place, 'prints-adapter', buildHtml, (vm, options) => {
    const { root } = place
    // Read at each click, because the data is still missing when the listeners are set. Until it
    // comes, the list is empty and a click finds nothing.
    const sections = () => vm.state.data?.sections ?? []
    const listen = (selector: string, act: (data: DOMStringMap) => unknown) =>
      on<HTMLElement>(root, 'click', selector, ({ dataset }) => void act(dataset), options)
    // The selector asks for the attribute, so `section` is present whenever this runs.
    listen('[data-section]', ({ section }) => vm.toggleSection(section!))
    // Searches the items of all sections and takes the first with this id, so item ids have to
    // differ across sections too.
    listen('[data-printout]', ({ printout }) => {
      const found = sections()
        .flatMap(({ items = [] }) => items)
        .find(({ id }) => id === printout)
      if (found) vm.openPrintout(found)
    })
    // The form is drawn by the section's type but found here by its id, so both have to be
    // "scorecards". The cast turns off the check of the mode: each data-mode in the form must be a
    // key of SCORECARD_MODES.
    listen('[data-mode]', ({ mode }) => {
      const scorecards = sections().find(({ id }) => id === 'scorecards')
      if (scorecards) vm.submitScorecards(scorecards, SCORECARD_MODES[mode as keyof typeof SCORECARD_MODES])
    })
    // A field's name is also its key in scorecardForm, so a new field needs no handler of its own.
    on(
      root,
      'input',
      '[name]',
      ({ name, type, value, checked }) => {
        // The distances share one name, so the whole list is read again from the ticked boxes:
        // unticking 1 of 1 and 2 gives ["2"]. Another checkbox gives a boolean, and the remaining
        // fields give text, number inputs included.
        const ticked = root.querySelectorAll<HTMLInputElement>('[name=distances]:checked')
        if (name === 'distances') vm.updateScorecardForm({ distances: Array.from(ticked, (box) => box.value) })
        else vm.updateScorecardForm({ [name]: type === 'checkbox' ? checked : value })
      },
      options,
    )
    vm.load()
  })

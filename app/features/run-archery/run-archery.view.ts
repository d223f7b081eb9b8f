/*
 * Lays out the page: the events beside a column with tabs, phases and the chosen tab. Render draws
 * the frame once around a content element, and bind finds that element, attaches the listeners to
 * the container and redraws the content at each change of the view model. Clicks carry their
 * meaning in data attributes, which the listeners turn into calls of the view model; they do not
 * touch the page themselves. Which event, tab and phase are shown is kept in the view model alone.
 */
import './run-archery.css'
import { RUN_ARCHERY_TYPE } from '../../core/engine/run-archery/formats'
import { phasesOf } from '../../core/engine/run-archery/phases'
import type { Translate } from '../../core/i18n/i18n'
import { competitionPage } from '../../core/ui/competition-page'
import { find, on, redraw } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { tabPanel, tabs } from '../../core/ui/tabs'
import { phaseChoice, renderEventTab } from './event-tab'
import { bindFieldTab, renderFieldTab } from './field-tab'
import { type PrintKind, printRace } from './prints'
import { confirmLoss } from './questions'
import { bindRaceTab, renderRaceTab } from './race-tab'
import { formatName, phaseName } from './race-texts'
import { bindResultsTab, renderResultsTab } from './results-tab'
import type { RaceEvent, RunArcheryViewModel, Tab } from './run-archery.vm'
import { bindStartsTab, renderStartsTab } from './starts-tab'

export { createRunArcheryViewModel as createViewModel } from './run-archery.vm'

/**
 * The ids go into the page as tabs and come back through data-tab, so they must be those that
 * renderTab tests for.
 */
const tabNames = (t: Translate): { id: Tab; label: string }[] => [
  { id: 'event', label: t('runArchery.tab.event', 'Event') },
  { id: 'start', label: t('runArchery.tab.start', 'Starts') },
  { id: 'race', label: t('runArchery.tab.race', 'Race entry') },
  { id: 'results', label: t('runArchery.tab.results', 'Results') },
  { id: 'field', label: t('runArchery.tab.field', 'On the field') },
]

/**
 * Must build the same text as the view model's own keyOf, which looks up the event by it. Team and
 * code are both needed: an individual and a team event with one code differ by the number in
 * front.
 */
const keyOf = ({ team, code }: RaceEvent) => `${team}-${code}`

/**
 * Draws the choice of events twice, as a list of buttons and as a select. Both carry the same keys
 * and mark the same event, so either can be used.
 */
function renderEvents(events: readonly RaceEvent[], vm: RunArcheryViewModel): Html {
  const { t } = vm.i18n
  // Compared by identity further down, which works because the view model picks it out of the very
  // list that is drawn here.
  const shown = vm.event()
  const groups: [title: string, events: RaceEvent[]][] = [
    [t('runArchery.individual', 'Individual'), events.filter(({ team }) => !team)],
    [t('runArchery.teams', 'Teams'), events.filter(({ team }) => team)],
  ]
  // A group without events gets no heading.
  const filled = groups.filter(([, races]) => races.length)
  // Shows how many race, and as long as that is 0, how many are entered.
  const countOf = ({ racing, eligible }: RaceEvent) =>
    racing
      ? t('runArchery.racing', { n: racing }, '{n} racing')
      : t('runArchery.eligible', { n: eligible }, '{n} entered')
  const label = t('runArchery.events', 'Events')
  return html`
    <nav class="mw-card mw-card--flush race-events" aria-label="${label}">
      ${filled.map(
        ([title, races]) => html`
          <h2>${title}</h2>
          <div class="mw-list">
            ${races.map(
              (race) => html`
                <button class="mw-list__item" type="button" data-event="${keyOf(race)}" ${race === shown && html`aria-current="true"`}>
                  <span class="mw-list__text">
                    <span class="mw-list__title">${race.name}</span>
                    <span class="mw-list__note">${formatName(t, race.format.id)} · ${countOf(race)}</span>
                  </span>
                </button>`,
            )}
          </div>`,
      )}
    </nav>
    <select class="mw-input race-events-choice" name="event" aria-label="${label}">
      ${filled.map(([title, races]) => html`<optgroup label="${title}">${races.map((race) => html`<option value="${keyOf(race)}" ${race === shown && html`selected`}>${race.name} · ${countOf(race)}</option>`)}</optgroup>`)}
    </select>`
}

/**
 * Picks the tab's content. The event and field tabs can be drawn from the overview at once; the
 * other three need a start list or race that is read separately.
 */
function renderTab(event: RaceEvent, vm: RunArcheryViewModel): Html {
  const { tab } = vm.view
  if (tab === 'event') return renderEventTab(event, vm)
  if (tab === 'field') return renderFieldTab(vm)
  // Both are undefined until the data for the chosen event and phase has arrived, so a tab falls
  // through to the loading text and does not show another phase's rows.
  const [start, race] = [vm.start(), vm.race()]
  if (tab === 'start' && start) return renderStartsTab(start, vm)
  if (tab === 'race' && race) return renderRaceTab(race, vm)
  if (tab === 'results' && race) return renderResultsTab(race, vm)
  return html`<p class="mw-card mw-muted">${vm.i18n.t('runArchery.loading', 'Loading…')}</p>`
}

/**
 * Phases are offered where there is more than one and the tab shows a single phase; otherwise
 * false leaves the place empty.
 */
function renderPhases({ format }: RaceEvent, vm: RunArcheryViewModel): Html | false {
  const { t } = vm.i18n
  const phases = phasesOf(format)
  const hasPhases = phases.length > 1 && ['start', 'race', 'results'].includes(vm.view.tab)
  return (
    hasPhases &&
    html`
      <div class="mw-segments" role="group" aria-label="${t('runArchery.phase.label', 'Phase')}">
        ${phases.map((phase) => html`<button type="button" data-phase="${phase}" aria-pressed="${String(phase === vm.phase())}">${phaseName(t, phase)}</button>`)}
      </div>`
  )
}

/**
 * Needs an overview that has been read already. A competition without events ends here, so the
 * functions below can count on an event.
 */
function renderContent(vm: RunArcheryViewModel): Html {
  const { t } = vm.i18n
  const event = vm.event()
  const { tournament, events } = vm.state.overview!
  if (!event) {
    return html`<section class="mw-card mw-empty"><p class="mw-empty__text">${t('runArchery.noEvents', 'No event in this competition.')}</p></section>`
  }
  // The warning about the type does not block anything: the events are still shown and usable.
  return html`
    ${tournament.type !== RUN_ARCHERY_TYPE && html`<p class="mw-alert mw-alert--warning">${t('runArchery.notRun', 'This competition was not created as a Run Archery competition. Create one from Dashboard › Create tournament › Run Archery to get the sprint, 4 km, relay and Kids events.')}</p>`}
    <div class="race-columns">
      ${renderEvents(events, vm)}
      <div class="mw-stack">
        <div class="race-bar">
          ${tabs({ id: 'races', label: t('runArchery.tabs', 'Race'), tabs: tabNames(t), selected: vm.view.tab })}
          ${renderPhases(event, vm)}
        </div>
        ${tabPanel('races', vm.view.tab, renderTab(event, vm))}
      </div>
    </div>`
}

/**
 * The data-role on the wrapper is what bind looks for; without it there would be nothing to
 * redraw.
 */
export function render(vm: RunArcheryViewModel): Html {
  const { t } = vm.i18n
  return competitionPage(
    vm,
    {
      title: t('runArchery.title', 'Run Archery'),
      lead: [
        t(
          'runArchery.subtitle',
          'Running and shooting: every lap ends at the range, every missed spot costs a penalty loop. The fastest final time wins.',
        ),
        t('runArchery.lock', 'The padlock also closes semi-finals and finals.'),
      ].join(' '),
      phase: 'qualification',
      look: 'mw-page--wide run-archery',
    },
    html`<div class="mw-stack" data-role="content">${renderContent(vm)}</div>`,
  )
}

/**
 * To be called after render, since it looks up the content element. The listeners sit on the
 * container, outside what is redrawn, and therefore need attaching just once.
 */
export function bind(container: HTMLElement, vm: RunArcheryViewModel) {
  const { i18n, toastService } = vm
  const { t } = i18n
  const content = find(container, 'content')

  on(container, 'click', '[data-event]', ({ dataset }) => vm.chooseEvent(dataset.event!))
  on<HTMLSelectElement>(container, 'change', '[name=event]', ({ value }) => vm.chooseEvent(value))
  on(container, 'click', '[data-tab]', ({ dataset }) => vm.choose({ tab: dataset.tab as Tab }))
  // Dataset values are strings, while the view model compares phases as numbers: "1" would not be
  // found among them.
  on(container, 'click', '[data-phase]', ({ dataset }) => vm.choose({ phase: Number(dataset.phase), selected: '' }))
  on(container, 'click', '[data-print]', ({ dataset }) => printRace(dataset.print as PrintKind, vm))

  // Stores the phases of the shown event. The known number of results travels with the settings,
  // so that the service can refuse if more would be lost than the user has agreed to.
  async function setUpPhases({ firstPhase, semi, final }: { firstPhase: number; semi: number; final: number }) {
    const title = t('runArchery.phases.title', 'Phases')
    const done = await vm.change(
      ([id, team, event], known) => vm.service.configurePhases(id, team, event, { firstPhase, semi, final, ...known }),
      confirmLoss(vm, title),
    )
    // After a refusal nothing was stored, so drawing again puts the controls back to the phases in
    // force.
    if (done) toastService.success(t('runArchery.phases.applied', 'Phases set up.'))
    else vm.draw()
  }
  // Takes the advice at the moment of the click, from the event that is shown then.
  on(container, 'click', '[data-role=apply-phases]', () => setUpPhases(vm.event()!.advised))
  // The empty option does nothing.
  on<HTMLSelectElement>(
    container,
    'change',
    '[name=phases]',
    ({ value }) => value && setUpPhases(phaseChoice(vm, value)),
  )

  // The tabs bind at once and not when they are opened, because their listeners wait on the
  // container for elements that come later.
  bindStartsTab(container, vm)
  bindRaceTab(container, vm)
  bindResultsTab(container, vm)
  bindFieldTab(container, vm)

  // Redraws the content alone; the page frame around it stays.
  vm.onChange(container, () => redraw(content, renderContent(vm)))
  vm.follow(container)
}

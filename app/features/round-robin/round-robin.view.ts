/*
 * Builds the page around the sections for set-up, scoring and standings, and connects their
 * events. render gives the whole page with its frame, whereas the draw function in bind fills only
 * the content element, both through renderContent. The chosen tab is kept in the address and not
 * in the view model, so each draw reads it from there. The handlers of all sections are bound once
 * to the content element, whichever tab is shown.
 */
import { emptyState } from '../../core/ui/empty-state'
import { eventsLink } from '../../core/ui/events-link'
import { renderIcon } from '../../core/ui/icons/icons'
import './round-robin.css'
import { competitionPage } from '../../core/ui/competition-page'
import { find, on, redraw } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { tabPanel, tabs } from '../../core/ui/tabs'
import type { RoundRobinViewModel } from './round-robin.vm'
import { bindScoring, renderScoring } from './scoring.view'
import { bindSetUp, renderSetUp } from './set-up.view'
import { bindStandings, renderStandings } from './standings.view'

export { createRoundRobinViewModel as createViewModel } from './round-robin.vm'

/**
 * The keys are also the tab names in the address and the ids in renderContent, so a new section
 * needs an entry in both places.
 */
const TABS = {
  config: renderSetUp,
  scoring: renderScoring,
  standings: renderStandings,
}
type Tab = keyof typeof TABS

/**
 * Object.hasOwn keeps inherited names out: "toString" in the address is no tab, though every
 * object has it.
 */
const isTab = (name: string | null): name is Tab => name !== null && Object.hasOwn(TABS, name)

/** The address names the view, so that links and a reload lead there. */
function shownTab(): Tab {
  // The query stands behind the hash, where location.search does not see it:
  // "#/round-robin?tab=scoring" gives "scoring". Without a query, get returns null and the
  // configuration is shown.
  const named = new URLSearchParams(location.hash.split('?')[1]).get('tab')
  return isTab(named) ? named : 'config'
}

function renderEvents({ i18n: { t }, state: { events, event } }: RoundRobinViewModel) {
  if (!events.length) return
  // An option joins the label, the code where it differs from the label, and the round-robin mark
  // where it applies; filter drops the parts that came out false.
  return html`
    <label class="mw-field pools-event">
      <span class="mw-field__label">${t('roundRobin.config.eventsTitle', 'Team events')}</span>
      <select class="mw-input" name="event">
        ${events.map(
          ({ code, label, isRoundRobin }) =>
            html`<option value="${code}" ${code === event?.code && html`selected`}>${[label, label !== code && code, isRoundRobin && t('roundRobin.config.enabled', 'Round Robin')].filter(Boolean).join(' · ')}</option>`,
        )}
      </select>
    </label>`
}

function renderContent(vm: RoundRobinViewModel): Html {
  const { t } = vm.i18n
  const tab = shownTab()
  const label = t('roundRobin.tabsLabel', 'Round Robin sections')
  const choices = [
    { id: 'config', label: t('roundRobin.tabs.config', 'Configuration') },
    { id: 'scoring', label: t('roundRobin.tabs.scoring', 'Scoring') },
    { id: 'standings', label: t('roundRobin.tabs.standings', 'Standings') },
  ]
  // A section is rendered only when there is an event; otherwise the empty state takes its place.
  return html`
    ${renderEvents(vm)}
    ${vm.isD1 && html`<p class="mw-muted">${t('roundRobin.firstLevel', 'You see the first level of the Division 1 here. The later ones get their times here, and their scores in Ianseo. To shoot one here all the same, add a team event whose code has more than three letters to the rules, and draw a pool of its own.')}</p>`}
    ${tabs({ id: 'pools', label, tabs: choices, selected: tab })}
    ${tabPanel(
      'pools',
      tab,
      vm.state.event
        ? html`<div class="mw-stack pools-tab" data-key="${vm.state.event.code}-${tab}">${TABS[tab](vm)}</div>`
        : emptyState({
            icon: renderIcon('round-robin'),
            title: t('roundRobin.config.noEvents', 'No team event found in this tournament.'),
            action: eventsLink(vm.i18n),
          }),
    )}`
}

export function render(vm: RoundRobinViewModel): Html {
  const { t } = vm.i18n
  return competitionPage(
    vm,
    {
      title: t('roundRobin.title', 'Pool play'),
      lead: t('roundRobin.subtitle', 'Split a team event into groups, generate the schedule, and score matches.'),
      phase: 'roundRobin',
      actions:
        vm.isD1 &&
        html`<a class="mw-btn mw-btn--secondary" href="#/ffta-d1">${t('roundRobin.d1Link', 'Division 1 FFTA: clubs and days')}</a>`,
      look: 'pools',
    },
    html`<div class="mw-stack" data-role="content">${renderContent(vm)}</div>`,
  )
}

export function bind(container: HTMLElement, vm: RoundRobinViewModel) {
  const content = find(container, 'content')
  const draw = () => redraw(content, renderContent(vm))

  on(container, 'click', '[data-tab]', ({ dataset }) => {
    // replaceState adds no step to the history and fires no hashchange, so the draw has to be
    // called by hand. It must come after the address is changed, because shownTab reads the tab
    // from there.
    history.replaceState(history.state, '', `${location.hash.split('?')[0]}?tab=${dataset.tab}`)
    draw()
  })
  on(container, 'change', '[name=event]', ({ value }) => vm.select(value))
  bindSetUp(content, vm)
  bindScoring(content, vm)
  bindStandings(content, vm)
  vm.onChange(container, draw)
  vm.follow(container)
}

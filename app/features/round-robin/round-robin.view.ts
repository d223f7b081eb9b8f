import './round-robin.css'
import { phaseNamed } from '../../core/engine/locks/locks'
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import { find, on, redraw } from '../../core/ui/dom'
import type { ScreenContext } from '../../core/ui/feature'
import { type Html, html } from '../../core/ui/html'
import { renderRouteState } from '../../core/ui/layout/route-state'
import { lockScope } from '../../core/ui/lock/lock-scope'
import { lockNotice, lockToggleMarkup } from '../../core/ui/lock/lock-toggle'
import { tabPanel, tabs } from '../../core/ui/tabs'
import type { RoundRobinViewModel } from './round-robin.vm'
import { bindScoring, renderScoring } from './scoring.view'
import { bindSetUp, renderSetUp } from './set-up.view'
import { bindStandings, renderStandings } from './standings.view'

export { createRoundRobinViewModel as createViewModel } from './round-robin.vm'

const PHASE = phaseNamed('roundRobin')

const TABS = {
  config: renderSetUp,
  scoring: renderScoring,
  standings: renderStandings,
}
type Tab = keyof typeof TABS

const isTab = (name: string | null): name is Tab => name !== null && Object.hasOwn(TABS, name)

/** The address names the view, so that links and a reload lead there. */
function shownTab(): Tab {
  const named = new URLSearchParams(location.hash.split('?')[1]).get('tab')
  return isTab(named) ? named : 'config'
}

function renderEvents({ i18n: { t }, state: { events, event } }: RoundRobinViewModel) {
  if (!events.length) return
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
  return html`
    ${renderEvents(vm)}
    ${vm.isD1 && html`<p class="mw-muted">${t('roundRobin.firstLevel', 'You see the first level of the Division 1 here. The later ones get their times here, and their scores in Ianseo.')}</p>`}
    ${tabs({ id: 'pools', label, tabs: choices, selected: tab })}
    ${tabPanel(
      'pools',
      tab,
      vm.state.event
        ? html`<div class="mw-stack pools-tab" data-key="${vm.state.event.code}-${tab}">${TABS[tab](vm)}</div>`
        : html`<p class="mw-card mw-muted">${t('roundRobin.config.noEvents', 'No team event found in this tournament.')}</p>`,
    )}`
}

export function render(vm: RoundRobinViewModel | null, { i18n }: Pick<ScreenContext, 'i18n'>): Html {
  if (!vm) return renderRouteState({ kind: 'no-tournament' }, i18n)
  const { t } = i18n
  const lock = { i18n, tournamentId: vm.tournamentId, phase: PHASE }
  return html`
    <div class="mw-page pools" ${lockScope(vm.tournamentId, PHASE)}>
      <header class="mw-page__header">
        <div>
          <h1 class="mw-page__title">${t('roundRobin.title', 'Pool play')}</h1>
          <p class="mw-page__subtitle">${t('roundRobin.subtitle', 'Split a team event into groups, generate the schedule, and score matches.')}</p>
        </div>
        <div class="mw-row">
          ${vm.isD1 && html`<a class="mw-btn mw-btn--secondary" href="#/ffta-d1">${t('roundRobin.d1Link', 'Division 1 FFTA: clubs and days')}</a>`}
          ${lockToggleMarkup({ ...lock, isFixed: !vm.may(tournamentOperations.setLock) })}
        </div>
      </header>
      ${lockNotice(lock)}
      <div class="mw-stack" data-role="content">${renderContent(vm)}</div>
    </div>`
}

export function bind(container: HTMLElement, vm: RoundRobinViewModel | null) {
  if (!vm) return
  const content = find(container, 'content')
  const draw = () => redraw(content, renderContent(vm))

  on(container, 'click', '[data-tab]', ({ dataset }) => {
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

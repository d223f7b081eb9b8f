/*
 * Draws the finals screen and keeps it current. The outer element comes from render and its inside
 * from renderContent: a header with tabs and padlock, then the panel of the open tab, whose label,
 * phase and renderer are looked up in TABS. Handlers of the sections are attached by bind to the
 * outer element, whichever tab is open. A change in the view model or in its saves then redraws
 * only the inside, so that element and its handlers stay.
 */
import { pageHeader } from '../../core/ui/page-header'
import './finals.css'
import './set-up/set-up.css'
import './tabs.css'
import { phaseNamed } from '../../core/engine/locks/locks'
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import { find, on, redraw } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { lockScope } from '../../core/ui/lock/lock-scope'
import { lockNotice, lockToggleMarkup } from '../../core/ui/lock/lock-toggle'
import { tabPanel, tabs } from '../../core/ui/tabs'
import { bindBrackets, renderBrackets } from './brackets.view'
import type { FinalsViewModel } from './finals.vm'
import { bindGroups, renderGroups } from './groups/groups.view'
import { bindOccupancy, renderOccupancy } from './occupancy/occupancy.view'
import { TAB_NAMES, type TabName } from './place'
import { bindResults, renderResults } from './results/results.view'

export { createFinalsViewModel as createViewModel } from './finals.vm'

interface Tab {
  label: (i18n: FinalsViewModel['i18n']) => string
  /** The phase whose padlock stands above it; without one, that of the brackets that were open last. */
  phase?: number
  render: (vm: FinalsViewModel) => Html
}

const TABS: Record<TabName, Tab> = {
  brackets: {
    label: ({ t }) => t('finals.tabs.brackets', 'Individual brackets'),
    phase: phaseNamed('individualFinals'),
    render: renderBrackets,
  },
  teamBrackets: {
    label: ({ t }) => t('finals.tabs.teamBrackets', 'Team brackets'),
    phase: phaseNamed('teamFinals'),
    render: renderBrackets,
  },
  results: {
    label: ({ t }) => t('finals.tabs.results', 'Results'),
    render: renderResults,
  },
  occupancy: {
    label: ({ t }) => t('finals.tabs.schedule', 'Field occupancy'),
    phase: phaseNamed('tournamentData'),
    render: renderOccupancy,
  },
  groups: {
    label: ({ t }) => t('finals.tabs.advanced', 'Advanced'),
    phase: phaseNamed('tournamentData'),
    render: renderGroups,
  },
}

function renderContent(vm: FinalsViewModel): Html {
  const { i18n, tournamentId } = vm
  const { t } = i18n
  const { tab, kind } = vm.place()
  // Results has no phase of its own and takes that of the kind of brackets last open: with kind
  // teamBrackets its padlock is the one of teamFinals. The assertion holds because both kinds have
  // a phase in TABS.
  const { render, phase = TABS[kind].phase! } = TABS[tab]
  // Without the right to set locks the padlock is shown as fixed.
  const lock = { i18n, tournamentId, phase, isFixed: !vm.may(tournamentOperations.setLock) }
  const help = {
    label: t('finals.help', 'Help on the finals'),
    title: t('finals.title', 'Elimination brackets'),
    text: t(
      'finals.subtitle',
      'Choose who goes through, settle the ties, then score each match: winners move on by themselves.',
    ),
  }
  return html`
    ${pageHeader({
      title: help.title,
      help,
      actions: tabs({
        id: 'finals',
        label: t('finals.tabs.label', 'Finals sections'),
        tabs: TAB_NAMES.map((id) => ({ id, label: TABS[id].label(i18n) })),
        selected: tab,
      }),
      lock: lockToggleMarkup({ ...lock, compact: true }),
    })}
    <div class="finals-tab mw-fill" data-key="${tab}" ${lockScope(tournamentId, phase)}>
      ${lockNotice(lock)}
      ${tabPanel('finals', tab, render(vm))}
    </div>`
}

export function render(vm: FinalsViewModel): Html {
  return html`<div class="mw-page mw-page--full finals" data-role="finals">${renderContent(vm)}</div>`
}

export function bind(container: HTMLElement, vm: FinalsViewModel) {
  const screen = find(container, 'finals')
  const drawMatches = bindBrackets(screen, vm)
  bindResults(screen, vm)
  bindOccupancy(screen, vm)
  bindGroups(screen, vm)
  // The matches are drawn in a second step, after the markup is in place, so each redraw has to be
  // followed by drawMatches, as is the first render.
  function draw() {
    redraw(screen, renderContent(vm))
    drawMatches()
  }

  // The view model draws at once and reads afterwards, so a tab may be rendered before its data
  // has arrived.
  on(screen, 'click', '[data-tab]', ({ dataset }) => vm.openTab(dataset.tab as TabName))
  drawMatches()
  vm.onChange(screen, draw)
  vm.saveService.onChange(screen, draw)
  vm.follow(screen)
}

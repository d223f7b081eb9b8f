/*
 * Draws the league page with its tabs for standings, settings and synchronisation, and reacts to
 * its buttons. The address names the tab: showTab rewrites it and draws, and renderContent reads
 * it again to choose the renderer from TABS. Data comes from the view model, whose changes lead to
 * a redraw through bind. A synchronisation passes a check of the configuration unless it is for
 * one leg, then reports by toasts and opens the matching tab where something is left to look at.
 * The exports in the actions menu use the same standings and stages as the tables.
 */
import { emptyState } from '../../core/ui/empty-state'
import './league.css'
import downloadIcon from 'lucide-static/icons/download.svg?raw'
import eyeIcon from 'lucide-static/icons/eye.svg?raw'
import printerIcon from 'lucide-static/icons/printer.svg?raw'
import syncIcon from 'lucide-static/icons/refresh-cw.svg?raw'
import { leagueOperations } from '../../core/engine/league/league.operations'
import type { MasterTeam, SyncReport } from '../../core/engine/league/league.store'
import { buildLeagueStandingsCsv, buildLeagueStandingsXlsx } from '../../core/engine/league/standings-table'
import { fewNames } from '../../core/engine/names'
import { failureText } from '../../core/i18n/failures'
import { createFeatureActionsMenu } from '../../core/ui/actions-menu/actions-menu'
import { competitionPage } from '../../core/ui/competition-page'
import { find, on, redraw } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon, renderIcon } from '../../core/ui/icons/icons'
import { saveExport } from '../../core/ui/save-file'
import { tabPanel, tabs } from '../../core/ui/tabs'
import { openCreation } from './creation-dialog'
import type { LeagueViewModel } from './league.vm'
import { bindMatching, hasPoints, renderMatching } from './matching.view'
import { bindSettings, renderSettings } from './settings.view'

export { createLeagueViewModel as createViewModel } from './league.vm'

/**
 * The last rank that is highlighted. It limits the rank and not the rows, so teams that share a
 * rank are all marked.
 */
const PODIUM = 3

function renderGroup(vm: LeagueViewModel, { label, rows }: { label: string; rows: readonly MasterTeam[] }): Html {
  const { t } = vm.i18n
  // Head and cells run through the same list, which keeps the columns aligned. Points are looked
  // up by the order of the stage, and a team without any for it shows 0.
  const stages = vm.stages()
  // A rank of 0 means no place: it is shown as a dash, and the test for a rank above 0 keeps it
  // off the podium, as 0 would otherwise pass as at most 3.
  return html`
    <section class="mw-card mw-card--flush" data-key="${label}">
      <header class="mw-card__header"><h2 class="mw-card__title">${label}<span class="mw-pill">${rows.length}</span></h2></header>
      <div class="mw-frame">
        <table class="mw-table mw-table--across">
          <thead>
            <tr>
              <th scope="col" class="mw-num">${t('league.table.rank', 'Rank')}</th>
              <th scope="col">${t('league.table.team', 'Team')}</th>
              ${stages.map(({ label }) => html`<th scope="col" class="mw-num">${label}</th>`)}
              <th scope="col" class="mw-num league-total">${t('league.table.total', 'Total')}</th>
            </tr>
          </thead>
          <tbody>
            ${rows.map(
              ({ entryId, rank, teamName, coCode, stages: points, total }) => html`
                <tr data-key="${entryId}" class="${rank > 0 && rank <= PODIUM && 'league-podium'}">
                  <td class="mw-num">${rank || '-'}</td>
                  <th scope="row">${teamName || '-'} <span class="mw-muted">${coCode}</span></th>
                  ${stages.map(({ order }) => html`<td class="mw-num">${points[order]?.total ?? 0}</td>`)}
                  <td class="mw-num league-total"><strong>${total}</strong></td>
                </tr>`,
            )}
          </tbody>
        </table>
      </div>
    </section>`
}

/** Which legs may still give other points. */
function provisionalNote(vm: LeagueViewModel) {
  // Gives false when no leg is open, so the callers test the result: the page leaves the note out,
  // and the PDF export gets an empty text.
  const open = vm.stages().filter(({ isProvisional }) => isProvisional)
  const legs = { legs: open.map(({ label }) => label).join(', ') }
  return (
    open.length > 0 &&
    vm.i18n.t(
      'league.status.provisional',
      legs,
      'Provisional: at the last synchronisation, matches were still to be shot in {legs}. Whoever had not finished them counts by the place in the qualification.',
    )
  )
}

function renderStandings(vm: LeagueViewModel): Html {
  const { t } = vm.i18n
  // Groups without teams are not drawn. If none is left, the page asks for teams to be registered,
  // but a tournament that is no league is dealt with first, since registering would not help
  // there.
  const groups = vm.state.league.standingsGroups.filter(({ rows }) => rows.length)
  if (!vm.isLeague()) {
    return emptyState({
      icon: renderIcon('league'),
      title: t('league.empty.notLeague', 'This tournament is not a league'),
      text: t(
        'league.empty.notLeagueHelp',
        'A league adds up the results of several manches (tournaments) for each team. Its teams are registered in this tournament like archers, one for each team, and the manches are linked to it.',
      ),
      action:
        vm.may(leagueOperations.createLeague) &&
        html`<button class="mw-btn mw-btn--primary" type="button" data-role="create">${t('league.setup.createLeague', 'Set up a league')}</button>`,
    })
  }
  if (!groups.length)
    return emptyState({
      icon: renderIcon('league'),
      title: t('league.empty.standings', 'No standings available yet.'),
      text: t('league.empty.teams', 'Register the teams in this tournament like archers, one for each team.'),
      action: html`<a class="mw-btn mw-btn--primary" href="#/registrations">${t('registrations.title', 'Registrations')}</a>`,
    })
  const note = provisionalNote(vm)
  return html`
    ${note && html`<p class="mw-alert mw-alert--info">${note}</p>`}
    ${groups.map((group) => renderGroup(vm, group))}`
}

/**
 * The keys are the tab names in the address and the ids of the choices in renderContent, so a new
 * tab needs an entry in both.
 */
const TABS = { standings: renderStandings, settings: renderSettings, matching: renderMatching }
type Tab = keyof typeof TABS
/**
 * Tests own keys, so that a name such as toString, which objects inherit, is not taken for a tab.
 * Null is what the address gives when it names none.
 */
const isTab = (name: string | null): name is Tab => name !== null && Object.hasOwn(TABS, name)

/** The address names the view, so that links and a reload lead there. */
function shownTab(): Tab {
  // The query stands within the hash: #/league?tab=matching gives matching. Without a question
  // mark the second part is undefined, the parameters are empty and the standings are shown.
  const named = new URLSearchParams(location.hash.split('?')[1]).get('tab')
  return isTab(named) ? named : 'standings'
}

function renderContent(vm: LeagueViewModel): Html {
  const { t } = vm.i18n
  const tab = shownTab()
  const issues = vm.issues()
  // The count is that of unmatched teams in the last report; 0 becomes undefined, the same as when
  // there is no report.
  const choices = [
    { id: 'standings', label: t('league.tabs.standings', 'Standings') },
    { id: 'settings', label: t('league.actions.openConfig', 'Configuration') },
    {
      id: 'matching',
      label: t('league.tabs.matching', 'Synchronisation'),
      count: vm.report()?.summary.unmatchedTeams || undefined,
    },
  ]
  return html`
    ${
      issues.length > 0 &&
      html`
        <section class="mw-alert mw-alert--warning" role="alert">
          <div>
            <strong>${t('league.validation.title', 'Configuration needs attention')}</strong>
            <ul>${issues.map(({ messageKey, vars, fallback }) => html`<li>${t(messageKey, vars as Record<string, string>, fallback)}</li>`)}</ul>
          </div>
        </section>`
    }
    ${tabs({ id: 'league', label: t('league.title.default', 'League'), tabs: choices, selected: tab })}
    ${tabPanel('league', tab, html`<div class="mw-stack" data-key="${tab}">${TABS[tab](vm)}</div>`)}`
}

/**
 * Both buttons are disabled while the view model is busy, so neither starts a second run during
 * the first.
 */
const renderActions = ({ i18n: { t }, isBusy }: LeagueViewModel) => html`
  <button class="mw-btn mw-btn--secondary" type="button" data-role="preview" ${isBusy() && html`disabled`}>${icon(eyeIcon)}${t('league.actions.previewSync', 'Preview sync')}</button>
  <button class="mw-btn mw-btn--primary" type="button" data-role="sync" ${isBusy() && html`aria-busy="true" disabled`}>${icon(syncIcon)}${isBusy() ? t('league.status.syncing', 'Syncing') : t('league.actions.syncLeague', 'Sync league')}</button>`

export function render(vm: LeagueViewModel): Html {
  const { t } = vm.i18n
  const { league, tournament } = vm.state
  // The sync buttons need a league as well as the right to synchronise. Without a name of its own
  // the league goes by the general title.
  return competitionPage(
    vm,
    {
      title: league.settings.leagueName || t('league.title.default', 'League'),
      lead: html`${t('league.subtitle.master', { name: tournament.ToName }, 'Master tournament: {name}')}`,
      actions: vm.isLeague() && vm.may(leagueOperations.syncQualification) && renderActions(vm),
      look: 'league',
    },
    html`<div class="mw-stack" data-role="content">${renderContent(vm)}</div>`,
  )
}

export function bind(container: HTMLElement, vm: LeagueViewModel) {
  const { i18n, toastService } = vm
  const { t } = i18n
  // The settings and matching listeners are bound to this element once, so a redraw has to keep it
  // in place.
  const content = find(container, 'content')
  const fail = (error: unknown) => void toastService.error(failureText(error, i18n))

  const draw = () => redraw(container, render(vm))
  function showTab(tab: Tab) {
    // Replacing the state adds no step to the history and fires no hashchange event, which is why
    // draw has to follow.
    history.replaceState(history.state, '', `${location.hash.split('?')[0]}?tab=${tab}`)
    draw()
  }

  // An empty request synchronises the whole league, a leg limits it to that one, and dryRun asks
  // for a preview.
  async function synchronise(request: { leg?: number; dryRun?: boolean }) {
    // A run over the whole league, preview included, stops at a configuration with issues and
    // leads to the settings. A single leg goes ahead without this check.
    if (!request.leg && !vm.check()) {
      toastService.warning(t('league.feedback.validationIssues', 'Check the league configuration before continuing.'))
      return showTab('settings')
    }
    try {
      const { summary, stages }: SyncReport = await vm.synchronise(request)
      if (request.dryRun) toastService.info(t('league.feedback.dryRunCompleted', 'Preview sync completed.'))
      else if (request.leg) toastService.success(t('league.feedback.legSyncCompleted', 'Manche sync completed.'))
      else toastService.success(t('league.feedback.syncCompleted', 'League sync completed.'))
      // Comes in addition to the message of completion, since a run can succeed and still leave
      // teams without a match.
      const unmatched = { count: summary.unmatchedTeams }
      if (unmatched.count)
        toastService.warning(t('league.feedback.unmatchedTeams', unmatched, '{count} unmatched team(s).'))
      // Complete means that no team is unmatched and that all matched teams of all stages have
      // points.
      const isComplete = !unmatched.count && stages.every(({ matched }) => matched.every((team) => hasPoints(vm, team)))
      // A preview opens the matching tab even when it is complete, because its result is what the
      // user asked to see. After a complete real run the tab stays, and teams that still have no
      // points are named in a warning.
      if (request.dryRun || !isComplete) showTab('matching')
      else if (vm.pointless().length) {
        const names = { names: fewNames(vm.pointless()) }
        toastService.warning(t('league.report.pointless', names, 'Without points: {names}.'))
      }
    } catch (error) {
      fail(error)
    }
  }

  on(container, 'click', '[data-tab]', ({ dataset }) => showTab(dataset.tab as Tab))
  on(container, 'click', '[data-role=create]', () => openCreation(vm))
  on(container, 'click', '[data-role=sync]', () => synchronise({}))
  on(container, 'click', '[data-role=preview]', () => synchronise({ dryRun: true }))
  // Data attributes are texts, so the leg is turned into the number that the request expects.
  on(container, 'click', '[data-sync-leg]', ({ dataset }) => synchronise({ leg: Number(dataset.syncLeg) }))
  bindSettings(content, vm)
  bindMatching(content, vm)
  // Changes in the view model draw the whole page anew, with the tab that the address names at
  // that moment.
  vm.onChange(container, draw)
  vm.follow(container)

  // Functions and not values, so that an export takes the standings and the name as they are when
  // it is chosen, not as they were when the page was bound.
  const standings = () => vm.state.league.standingsGroups
  // Falls back to the name of the tournament, unlike the page title, so that an exported file
  // tells which competition it belongs to.
  const leagueName = () => vm.state.league.settings.leagueName || vm.state.tournament.ToName
  createFeatureActionsMenu({
    i18n,
    // Built anew at each call, so that the exports are disabled according to the standings of that
    // moment.
    getItems: () => [
      {
        id: 'export-pdf',
        label: t('league.exports.pdf', 'Export standings PDF'),
        icon: printerIcon,
        disabled: !standings().length,
        // The note goes along, so that the printed standings also say which legs are provisional.
        handler: () =>
          vm.pdfExportService.exportLeagueStandings({
            standingsGroups: standings(),
            leagueName: leagueName(),
            note: provisionalNote(vm) || '',
          }),
      },
      {
        id: 'export-csv',
        label: t('league.exports.csv', 'Export standings CSV'),
        icon: downloadIcon,
        disabled: !standings().length,
        handler: () => saveExport(buildLeagueStandingsCsv(standings(), vm.stages(), leagueName())),
      },
      {
        id: 'export-xlsx',
        label: t('league.exports.xlsx', 'Export standings XLSX'),
        icon: downloadIcon,
        disabled: !standings().length,
        handler: () => saveExport(buildLeagueStandingsXlsx(standings(), vm.stages(), leagueName())),
      },
    ],
  })
}

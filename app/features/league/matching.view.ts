/*
 * Draws what the last synchronisation found, one card for each leg, and lets the user assign a
 * team of the league by hand. The report is read from the view model, while the teams to choose
 * from and the stored assignments come from its league state. A choice goes through `vm.match`,
 * which stores it at once, apart from the draft of the settings, and draws again. The report
 * itself stays as it was, so points and matches on the screen change only with the next
 * synchronisation or preview.
 */
import type { SyncReport } from '../../core/engine/league/league.store'
import { coreCategory } from '../../core/engine/league/leg-teams'
import { failureText } from '../../core/i18n/failures'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import type { LeagueViewModel } from './league.vm'

type Leg = SyncReport['stages'][number]

/**
 * The common shape of matched and unmatched teams, so that one function draws both. The optional
 * fields are those that only a matched team can have.
 */
interface LegTeam {
  mappingKey: string
  name: string
  coCode: string
  categoryKey: string
  qualRank: number
  points?: number
  /** The team of the league that gets them. */
  masterName?: string
  /** In which that one stands, where the league has no points for it. */
  missingCategory?: string
}

/** Whether the league has points for the category of a team. */
export const hasPoints = (vm: LeagueViewModel, { categoryKey }: { categoryKey: string }) =>
  categoryKey in vm.settings().categoryPointSettings

/**
 * Draws a warning in place of the points in two cases: `points` is undefined, which means that no
 * team was found, or the league has no grid for the category. Zero points are a proper result and
 * are shown as a number.
 */
function renderTeam(vm: LeagueViewModel, team: LegTeam): Html {
  const { mappingKey, name, coCode, categoryKey, qualRank, points, masterName, missingCategory } = team
  const { t } = vm.i18n
  const { teams, settings } = vm.state.league
  // No assignment, whether the key is absent or its value is null, gives 0, which is also the
  // value of the option for automatic matching. The conversion to a number matters for the strict
  // comparison with `qualificationId` below.
  const chosen = Number(settings.manualMappings[mappingKey]) || 0
  // Both categories pass through `coreCategory`, so that they are compared in the same form. The
  // two groups of options split on this test, and so each team is listed in just one of them.
  const isSame = (team: (typeof teams)[number]) => coreCategory(team.categoryKey) === coreCategory(categoryKey)
  const option = ({ qualificationId, teamName, coCode }: (typeof teams)[number]) =>
    html`<option value="${qualificationId}" ${qualificationId === chosen && html`selected`}>${[teamName, coCode].filter(Boolean).join(' · ')}</option>`
  const notes = [coCode, categoryKey, t('league.report.rankOnly', { rank: qualRank }, 'rank {rank}')]
  return html`
    <li class="mw-list__item" data-key="${mappingKey}">
      <span class="mw-list__text">
        <span class="mw-list__title">${name}</span>
        <span class="mw-list__note">${notes.filter(Boolean).join(' · ')}</span>
      </span>
      ${
        points === undefined || missingCategory
          ? html`<span class="mw-pill mw-pill--warning">${missingCategory ? t('league.matching.noGrid', { category: missingCategory }, 'No points for {category}') : t('league.matching.unmatchedOne', 'Unmatched')}</span>`
          : html`<span class="mw-num">${t('league.report.points', { points }, '{points} pts')}</span>`
      }
      <select class="mw-input league-match" name="match" data-mapping="${mappingKey}" aria-label="${t('league.matching.mapToMasterTeamFor', { team: name }, 'Map {team} to master team')}">
        <option value="0">${[t('league.matching.automatic', 'By club code'), !chosen && masterName].filter(Boolean).join(' · ')}</option>
        <optgroup label="${t('league.matching.sameCategoryFirst', 'Same category')}">${teams.filter(isSame).map(option)}</optgroup>
        <optgroup label="${t('league.matching.showAllMasterEntries', 'All master entries')}">${teams.filter((team) => !isSame(team)).map(option)}</optgroup>
      </select>
    </li>`
}

/**
 * Unmatched teams come first, as they are the ones that wait for a choice. For a matched team the
 * two kinds of points are added up: 8 from the qualification and 6 from the bracket show as 14.
 * `hasPoints` asks the settings with their unsaved changes, so the warning about a category goes
 * as soon as its grid is added, even though the report is older.
 */
function renderLeg(vm: LeagueViewModel, { order, label, matched, unmatched, written }: Leg, dryRun: boolean): Html {
  const { t } = vm.i18n
  const counts = [
    dryRun ? t('league.report.preview', 'Preview') : t('league.report.sync', 'Sync'),
    t('league.report.matchedCount', { count: matched.length }, '{count} matched'),
    t('league.report.unmatchedCount', { count: unmatched.length }, '{count} unmatched'),
    t('league.report.writtenCount', { count: written }, '{count} written'),
  ]
  return html`
    <section class="mw-card mw-card--flush" data-key="${order}">
      <header class="mw-card__header">
        <h2 class="mw-card__title">${label}</h2>
        <span class="mw-muted">${counts.join(' · ')}</span>
      </header>
      <ul class="mw-list">
        ${unmatched.map((team) => renderTeam(vm, { ...team, name: team.teamName }))}
        ${matched.map((team) =>
          renderTeam(vm, {
            ...team,
            name: team.legTeamName,
            masterName: team.teamName,
            points: team.qualPoints + team.bracketPoints,
            missingCategory: hasPoints(vm, team) ? undefined : team.categoryKey,
          }),
        )}
      </ul>
    </section>`
}

/** What the last synchronisation found: each team of each leg, and the team of the league that gets its points. */
export function renderMatching(vm: LeagueViewModel): Html {
  const { t } = vm.i18n
  const report = vm.report()
  if (!report) {
    return html`<p class="mw-card mw-muted">${t('league.empty.report', 'No sync report yet. Preview the sync to see which teams are found.')}</p>`
  }
  // Teams without points are named only after a real run. A preview stores nothing, so the totals
  // would still be those from before it.
  return html`
    <p class="mw-muted">${t('league.matching.hint', 'Choose the right team where the club code does not find it. It counts from the next sync on.')}</p>
    ${
      !report.dryRun &&
      vm.pointless().length > 0 &&
      html`<p class="mw-alert mw-alert--warning">${t('league.report.pointless', { names: vm.pointless().join(', ') }, 'Without points: {names}.')}</p>`
    }
    ${report.stages.map((leg) => renderLeg(vm, leg, report.dryRun))}`
}

export function bindMatching(content: HTMLElement, vm: LeagueViewModel) {
  const { i18n, toastService } = vm
  on(content, 'change', '[name=match]', async ({ value, dataset }) => {
    try {
      // The automatic option arrives as 0, which `match` sends as null to lift the assignment.
      await vm.match(dataset.mapping!, Number(value))
      toastService.success(i18n.t('league.matching.mappingSaved', 'Team mappings saved.'))
    } catch (error) {
      // `match` alters the state only after the request has succeeded, so drawing from it goes
      // back to the assignment that is still stored.
      toastService.error(failureText(error, i18n))
      vm.draw()
    }
  })
}

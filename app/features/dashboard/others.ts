/*
 * Draws the card with the competitions that are not selected, grouped by their timing and narrowed
 * by the search text. `renderOthers` decides whether there is a card and which controls its header
 * has, and hands the remaining competitions to `renderList`. Each row is a button that carries the
 * competition's id, which the view reads on a click to select it. The search text comes from the
 * state, where the view puts it on input.
 */
import plusIcon from 'lucide-static/icons/plus.svg?raw'
import { groupBy } from '../../core/collections'
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import type { TimedTournament } from '../../core/engine/tournaments/tournament-timing'
import { isFound } from '../../core/search'
import { emptyState } from '../../core/ui/empty-state'
import { type Html, html } from '../../core/ui/html'
import { icon, renderIcon } from '../../core/ui/icons/icons'
import { searchField } from '../../core/ui/search-field'
import type { DashboardViewModel } from './dashboard.vm'
import { importButton } from './files'
import { CREATION, comingSoon, leadsTo } from './screen-link'
import { formatDates, formatTournamentTitle, timingLabel } from './tournament-texts'

/** Fewer are found at a glance. */
const SEARCHED_FROM = 8

function renderList({ state, i18n }: DashboardViewModel, others: readonly TimedTournament[]): Html {
  // Title and note are made before filtering, because the search looks at the very texts that the
  // user sees. An empty place is dropped together with its separator, so the note is then the
  // dates alone.
  const rows = others
    .map((tournament) => ({
      ...tournament,
      title: formatTournamentTitle(tournament),
      note: [formatDates(tournament, i18n), tournament.ToWhere.trim()].filter(Boolean).join(' · '),
    }))
    .filter(({ title, note }) => isFound(state.query, [title, note]))
  // No rows can mean two things: the search fits none of the others, or there are no others. The
  // length of `others`, taken before the search, tells which.
  if (!rows.length) {
    return emptyState({
      icon: renderIcon('tournaments'),
      level: 3,
      title: others.length
        ? i18n.t('dashboard.drawer.notFound', 'No tournament matches your search.')
        : i18n.t('dashboard.drawer.empty', 'Your other tournaments will be listed here.'),
    })
  }
  // Grouping comes after the search, so a timing without matches gets no heading.
  return html`${[...groupBy(rows, ({ timing }) => timing)].map(
    ([timing, group]) => html`
      <h3 class="dashboard-group">${timingLabel(timing, i18n)}</h3>
      <ul class="mw-list">
        ${group.map(
          ({ ToId, title, note }) => html`
            <li id="tournament-${ToId}">
              <button class="mw-list__item" type="button" data-tournament="${ToId}">
                <span class="mw-list__text">
                  <span class="mw-list__title">${title}</span>
                  <span class="mw-list__note">${note}</span>
                </span>
              </button>
            </li>`,
        )}
      </ul>`,
  )}`
}

/** The competitions besides the one that the page is about, for the user to select from. */
export function renderOthers(vm: DashboardViewModel): Html | false {
  const { tournaments, selected, query } = vm.state
  const { t } = vm.i18n
  // Without a selection the comparison is with undefined, so the whole list remains.
  const others = tournaments.filter(({ ToId }) => ToId !== selected?.tournament.ToId)
  // The card would have neither rows nor a way to create one. Those who may create still get it,
  // with the empty message.
  if (!others.length && !vm.may(tournamentOperations.createFromRulePack)) return false
  const title = t('dashboard.drawer.title', 'Other tournaments')
  // Create and import stand in the header only beside a selected competition; without one, the
  // invitation already offers them. The pill and the search field go by the number before the
  // search: with 8 others the field is there, and it stays when the search leaves a single row, so
  // the user can clear it again.
  return html`
    <section class="mw-card mw-card--flush dashboard-others" aria-label="${title}">
      <header class="mw-card__header">
        <h2 class="mw-card__title">${title} ${others.length > 0 && html`<span class="mw-pill">${others.length}</span>`}</h2>
        ${
          selected &&
          html`
            <div class="mw-row mw-muted">
              ${
                vm.may(tournamentOperations.createFromRulePack) &&
                html`<a class="mw-btn mw-btn--secondary" ${leadsTo(vm, CREATION)}>${icon(plusIcon)}${t('dashboard.actions.createTournament', 'Create tournament')}</a>`
              }
              ${importButton(vm)}
              ${comingSoon(vm, CREATION)}
            </div>`
        }
        ${
          others.length >= SEARCHED_FROM &&
          searchField(
            t('dashboard.drawer.searchLabel', 'Search tournaments'),
            query,
            t('dashboard.drawer.search', 'Name, place or date'),
          )
        }
      </header>
      <div class="dashboard-others__list">${renderList(vm, others)}</div>
    </section>`
}

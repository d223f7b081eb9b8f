import { helpTooltipMarkup } from '../../core/ui/help-tooltip/help-tooltip'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import type { TournamentScreen } from './tournament.view'
import { formatDates, placeLine } from './tournament-texts'
import type { TournamentView } from './views'

function renderTile({ id, icon: drawing, title, help, tile }: TournamentView, { i18n: { t } }: TournamentScreen): Html {
  const { lines, status, tone } = tile()
  const label = t('tournament.help.about', { title }, 'About: {title}')
  return html`
    <li class="tournament-tile">
      <button class="mw-card" type="button" data-view="${id}">
        <span class="tournament-tile__title">${icon(drawing)}<strong>${title}</strong></span>
        <span>${lines[0]}</span>
        <span class="mw-muted">${lines[1]}</span>
        <span class="tournament-status is-${tone}">${status}</span>
      </button>
      ${helpTooltipMarkup({ label, title, text: help })}
    </li>`
}

/** The competition at a glance, and a tile for each part of it. */
export function renderHub(vm: TournamentScreen): Html {
  const { tournament } = vm.state
  return html`
    <header class="tournament-head">
      <h1 class="mw-page__title">${tournament.ToName}</h1>
      <p>${formatDates(tournament, vm.i18n)}</p>
      <p class="mw-muted">${placeLine(tournament)}</p>
    </header>
    <ul class="mw-grid tournament-tiles">${vm.views.map((view) => renderTile(view, vm))}</ul>`
}

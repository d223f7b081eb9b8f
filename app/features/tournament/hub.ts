/*
 * Draws the overview of a tournament: a header with dates, place and two logos, then a tile for
 * each view, then the partners' image if there is one. It only makes markup from the screen's
 * state. What a press is about is told by the attributes data-view and data-role, with the side of
 * the logo in data-key.
 */
import logoIcon from 'lucide-static/icons/image-plus.svg?raw'
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import { helpTooltipMarkup } from '../../core/ui/help-tooltip/help-tooltip'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { pageHeader } from '../../core/ui/page-header'
import { formatDates, placeLine } from './tournament-texts'
import type { TournamentScreen, TournamentView } from './view'

function renderTile({ id, icon: drawing, title, help, tile }: TournamentView, { i18n: { t } }: TournamentScreen): Html {
  // Asked at each drawing, so that lines, status and tone can follow the current state of the
  // view.
  const { lines, status, tone } = tile()
  const label = t('tournament.help.about', { title }, 'About: {title}')
  // The help stands beside the button, not in it, so using it does not press the tile.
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

/** A logo beside the title; whoever may change it presses it. */
function renderLogo({ state, may, i18n: { t } }: TournamentScreen, slot: 'L' | 'R'): Html {
  const address = state.logos?.[slot]
  const image = address && html`<img src="${address}" alt="">`
  // As long as the state holds no logos, even someone who may change them gets the plain frame
  // without a button.
  if (!state.logos || !may(tournamentOperations.uploadTournamentLogo)) {
    return html`<div class="tournament-head__logo">${image}</div>`
  }
  const change = t('tournament.logo.change', 'Change the logos')
  // The image has an empty alt, so the button then needs a label; without an image the visible
  // text names it.
  return html`
    <button class="tournament-head__logo ${!image && 'is-empty'}" type="button" data-role="edit-logos" data-key="${slot}" data-lock-write
      ${image && html`aria-label="${change}" title="${change}"`}>${image || html`${icon(logoIcon)}${t('tournament.logo.add', 'Add a logo')}`}</button>`
}

/** The competition at a glance, and a tile for each part of it. */
export function renderHub(vm: TournamentScreen): Html {
  const { tournament, logos } = vm.state
  return html`
    ${pageHeader({
      title: tournament.ToName,
      lead: html`${formatDates(tournament, vm.i18n)}<br>${placeLine(tournament)}`,
      actions: html`${renderLogo(vm, 'L')}${renderLogo(vm, 'R')}`,
    })}
    <ul class="mw-grid tournament-tiles">${vm.views.map((view) => renderTile(view, vm))}</ul>
    ${logos?.B && html`<footer class="tournament-partners"><img src="${logos.B}" alt="${vm.i18n.t('tournament.logo.partners', 'Partners')}"></footer>`}`
}

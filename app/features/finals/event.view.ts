import type { BracketDetail } from '../../core/engine/finals/bracket-detail'
import { type Html, html } from '../../core/ui/html'
import { countText } from './event-list.view'
import type { FinalsViewModel } from './finals.vm'
import { organisationTools } from './organisation'

/** The open event, from the choice of its size to its podium. */
export function renderEvent(vm: FinalsViewModel, detail: BracketDetail): Html {
  const { event, team, entrants } = detail
  const tools = organisationTools(vm, detail)
  return html`
    <header class="mw-card__header">
      <div>
        <h2 class="mw-card__title">${event.EvEventName || event.EvCode}</h2>
        <p class="mw-muted">${countText(entrants.length, team, vm.i18n)}</p>
      </div>
      ${tools.length > 0 && html`<div class="mw-row">${tools.map(({ id, label }) => html`<button class="mw-btn mw-btn--secondary" type="button" data-tool="${id}">${label}</button>`)}</div>`}
    </header>`
}

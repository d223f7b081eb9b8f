import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { renderEvent } from './event.view'
import { renderEventList } from './event-list.view'
import type { FinalsViewModel } from './finals.vm'
import { isKind } from './place'

/** What the tabs of brackets show: the events, and the one that is open. */
export function renderBrackets(vm: FinalsViewModel): Html {
  const { t } = vm.i18n
  const { tab, events } = vm.place()
  const { brackets } = vm.state
  if (!isKind(tab) || brackets?.kind !== tab) {
    return html`<p class="mw-waiting" role="status">${t('shell.routeLoading', 'Loading…')}</p>`
  }
  if (!brackets.events.length) {
    return html`
      <section class="mw-card mw-empty">
        <p class="mw-empty__text">${tab === 'teamBrackets' ? t('finals.noTeamEvents', 'This tournament has no team event.') : t('finals.noEvents', 'This tournament has no individual event yet.')}</p>
      </section>`
  }
  const { detail } = brackets
  const isRead = detail?.event.EvCode === events[tab]
  return html`
    <div class="finals-columns">
      ${renderEventList(vm, tab, brackets.events)}
      <section class="mw-card finals-event" data-key="${events[tab]}">
        ${isRead ? renderEvent(vm, detail) : html`<p class="mw-waiting" role="status">${t('shell.routeLoading', 'Loading…')}</p>`}
      </section>
    </div>`
}

export function bindBrackets(screen: HTMLElement, vm: FinalsViewModel) {
  on(screen, 'click', '[data-event]', ({ dataset }) => {
    const { tab } = vm.place()
    if (isKind(tab)) vm.openEvent(tab, dataset.event!)
  })
}

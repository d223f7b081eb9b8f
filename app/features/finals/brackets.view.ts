/*
 * Draws what stands behind the tabs of brackets and ties its controls to the view model. Drawing
 * reads the place (tab, open event, folded list) and the loaded brackets, and leaves the list and
 * the event itself to their own views. The handlers sit on the screen and find their controls by
 * data attributes that those views write, so an attribute renamed there has to be renamed here as
 * well.
 */
import { on, whileShown } from '../../core/ui/dom'
import { emptyState } from '../../core/ui/empty-state'
import { eventsLink } from '../../core/ui/events-link'
import { type Html, html } from '../../core/ui/html'
import { renderIcon } from '../../core/ui/icons/icons'
import { openMatchDialog } from '../../core/ui/match/match-dialog'
import { createMatches, narrow, phone } from './board.view'
import { bindDraw } from './draw'
import { renderEvent } from './event.view'
import { renderEventList } from './event-list.view'
import type { FinalsViewModel } from './finals.vm'
import { organisationTools } from './organisation'
import { isKind } from './place'

/**
 * An explicit choice wins over the width of the screen. A stored false is a choice too: it keeps
 * the list open on a narrow screen.
 */
const hidesEvents = (vm: FinalsViewModel) => vm.place().hidesEvents ?? narrow.matches

export const renderNoEvents = (vm: FinalsViewModel): Html => {
  const { t } = vm.i18n
  return emptyState({
    icon: renderIcon('finals'),
    title:
      vm.place().kind === 'teamBrackets'
        ? t('finals.noTeamEvents', 'This tournament has no team event.')
        : t('finals.noEvents', 'This tournament has no individual event yet.'),
    action: eventsLink(vm.i18n),
  })
}

/** What the tabs of brackets show: the events, and the one that is open. */
export function renderBrackets(vm: FinalsViewModel): Html {
  const { t } = vm.i18n
  const { tab, events } = vm.place()
  const { brackets } = vm.state
  const loading = html`<p class="mw-waiting" role="status">${t('shell.routeLoading', 'Loading…')}</p>`
  // The state may still hold the brackets of the other kind after a change of tab. They are not
  // drawn, or teams would appear under the individual tab.
  if (!isKind(tab) || brackets?.kind !== tab) return loading
  if (!brackets.events.length) {
    return renderNoEvents(vm)
  }
  // The detail can belong to another event than the chosen one, so its code is compared before it
  // is drawn.
  const { detail } = brackets
  return html`
    <div class="finals-columns ${hidesEvents(vm) && 'is-folded'}">
      ${renderEventList(vm, tab, brackets.events)}
      <section class="mw-card finals-event" data-key="${events[tab]}">
        ${detail?.event.EvCode === events[tab] ? renderEvent(vm, detail) : loading}
      </section>
    </div>`
}

/** Lets the tabs of brackets work; answers what draws the matches after each drawing of the screen. */
export function bindBrackets(screen: HTMLElement, vm: FinalsViewModel) {
  on(screen, 'click', '[data-event]', ({ dataset }) => {
    const { tab } = vm.place()
    if (!isKind(tab)) return
    if (narrow.matches) vm.place().hidesEvents = true
    vm.openEvent(tab, dataset.event!)
  })
  // Turns round what is shown, not what is stored: on a narrow screen with nothing stored the list
  // is hidden, so the first click stores false and opens it.
  on(screen, 'click', '[data-role=events]', () => vm.turn({ hidesEvents: !hidesEvents(vm) }))
  on(screen, 'click', '[data-role=organisation]', () => vm.turn({ showsOrganisation: !vm.place().showsOrganisation }))
  on(screen, 'click', '[data-round]', ({ dataset }) => vm.turn({ round: Number(dataset.round) }))
  // The browser's own search has found somebody in a round that was folded away.
  on(screen, 'beforematch', '[data-phase]', ({ dataset }) => vm.turn({ round: Number(dataset.phase) }))
  on(screen, 'click', '[data-tool]', ({ dataset }) =>
    organisationTools(vm, vm.state.brackets!.detail!)
      .find(({ id }) => id === dataset.tool)!
      .open(),
  )
  on(screen, 'click', '[data-match]', ({ dataset }) => {
    openMatchDialog(vm, dataset.bracket!, Number(dataset.match))
    // A colleague may have entered it a moment ago. The header says so where nobody answers.
    vm.refresh().catch(() => {})
  })
  bindDraw(screen, vm)
  // The folding of the list depends on narrow.matches at the time of drawing, so a change of width
  // needs a new drawing.
  for (const size of [phone, narrow]) whileShown(screen, size, 'change', vm.draw)
  return createMatches(screen, vm)
}

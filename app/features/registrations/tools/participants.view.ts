/*
 * Puts the participant tools on one page as tabs, with the open one named in the address. The
 * views are created once from a shared view model, and `shown` points to the one whose content is
 * rendered. A view is always rendered first and bound afterwards, since binding looks up elements
 * in its rendered content.
 */
import '../registrations.css'
import './participants.css'
import { competitionPage } from '../../../core/ui/competition-page'
import { find, on, redraw } from '../../../core/ui/dom'
import { type Html, html } from '../../../core/ui/html'
import type { ServiceLocator } from '../../../core/ui/services'
import { tabPanel, tabs } from '../../../core/ui/tabs'
import { bulkView } from './bulk.view'
import { checksView } from './checks.view'
import { clubsView } from './clubs.view'
import { createParticipantsViewModel, type ParticipantsViewModel } from './participants.vm'
import type { ParticipantsView } from './view'

const VIEWS: readonly ((vm: ParticipantsViewModel) => ParticipantsView)[] = [bulkView, checksView, clubsView]

export async function createViewModel(locator: ServiceLocator) {
  const vm = await createParticipantsViewModel(locator)
  if (!vm) return null
  // Created once for the page, so what a view keeps, such as a search or a filter, survives
  // switching tabs.
  const views = VIEWS.map((createView) => createView(vm))
  // The query sits inside the hash: "#/participants?view=clubs" gives "clubs". Without a query, or
  // with an unknown id, the first view is shown.
  const named = new URLSearchParams(location.hash.split('?')[1]).get('view')
  return { ...vm, views, shown: views.find(({ id }) => id === named) ?? views[0]! }
}
type ViewModel = NonNullable<Awaited<ReturnType<typeof createViewModel>>>

export function render(vm: ViewModel): Html {
  const { views, shown } = vm
  const title = vm.i18n.t('participants.title', 'Participant tools')
  return competitionPage(
    vm,
    { title, phase: 'participant', look: 'mw-page--full participants' },
    html`
      ${tabs({ id: 'participants', label: title, tabs: views.map(({ id, title }) => ({ id, label: title })), selected: shown.id })}
      ${tabPanel('participants', shown.id, html`<div class="participants-view mw-fill" data-role="view" data-key="${shown.id}">${shown.render()}</div>`)}`,
  )
}

export function bind(container: HTMLElement, vm: ViewModel) {
  on(container, 'click', '[data-tab]', ({ dataset }) => {
    if (dataset.tab === vm.shown.id) return
    vm.shown = vm.views.find(({ id }) => id === dataset.tab)!
    // Replaces the address without adding a history entry and without a hashchange event, so
    // switching tabs does not set off navigation.
    history.replaceState(history.state, '', `${location.hash.split('?')[0]}?view=${vm.shown.id}`)
    redraw(container, render(vm))
    // Bound anew at each switch; the click listener above stays on the container and is added just
    // once.
    vm.shown.bind(find(container, 'view'))
  })
  vm.shown.bind(find(container, 'view'))
  vm.follow(container)
}

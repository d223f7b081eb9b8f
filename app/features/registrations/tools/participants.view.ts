import '../registrations.css'
import './participants.css'
import { tournamentOperations } from '../../../core/engine/tournaments/tournament.operations'
import { find, on, redraw } from '../../../core/ui/dom'
import type { ScreenContext } from '../../../core/ui/feature'
import { type Html, html } from '../../../core/ui/html'
import { renderRouteState } from '../../../core/ui/layout/route-state'
import { lockScope } from '../../../core/ui/lock/lock-scope'
import { lockNotice, lockToggleMarkup } from '../../../core/ui/lock/lock-toggle'
import type { ServiceLocator } from '../../../core/ui/services'
import { tabPanel, tabs } from '../../../core/ui/tabs'
import { bulkView } from './bulk.view'
import { checksView } from './checks.view'
import { clubsView } from './clubs.view'
import { createParticipantsViewModel, type ParticipantsViewModel } from './participants.vm'

/** One of the tools, with an address of its own: `#/participants?view=<id>`. */
export interface ParticipantsView {
  id: string
  title: string
  render(): Html
  /** Called each time the view is opened, with an element that holds what it renders. */
  bind(root: HTMLElement): void
}

const VIEWS: readonly ((vm: ParticipantsViewModel) => ParticipantsView)[] = [bulkView, checksView, clubsView]

export async function createViewModel(locator: ServiceLocator) {
  const vm = await createParticipantsViewModel(locator)
  if (!vm) return null
  const views = VIEWS.map((createView) => createView(vm))
  const named = new URLSearchParams(location.hash.split('?')[1]).get('view')
  return { ...vm, views, shown: views.find(({ id }) => id === named) ?? views[0]! }
}
type ViewModel = Awaited<ReturnType<typeof createViewModel>>

export function render(vm: ViewModel, { i18n }: Pick<ScreenContext, 'i18n'>): Html {
  if (!vm) return renderRouteState({ kind: 'no-tournament' }, i18n)
  const { t } = i18n
  const { views, shown, lock } = vm
  const title = t('participants.title', 'Participant tools')
  return html`
    <div class="mw-page mw-page--full participants" ${lockScope(lock.tournamentId, lock.phase)}>
      <header class="mw-page__header">
        <h1 class="mw-page__title">${title}</h1>
        ${lockToggleMarkup({ ...lock, isFixed: !vm.may(tournamentOperations.setLock) })}
      </header>
      ${lockNotice(lock)}
      ${tabs({ id: 'participants', label: title, tabs: views.map(({ id, title }) => ({ id, label: title })), selected: shown.id })}
      ${tabPanel('participants', shown.id, html`<div class="participants-view mw-fill" data-role="view" data-key="${shown.id}">${shown.render()}</div>`)}
    </div>`
}

export function bind(container: HTMLElement, vm: ViewModel) {
  if (!vm) return
  on(container, 'click', '[data-tab]', ({ dataset }) => {
    if (dataset.tab === vm.shown.id) return
    vm.shown = vm.views.find(({ id }) => id === dataset.tab)!
    history.replaceState(history.state, '', `${location.hash.split('?')[0]}?view=${vm.shown.id}`)
    redraw(container, render(vm, vm))
    vm.shown.bind(find(container, 'view'))
  })
  vm.shown.bind(find(container, 'view'))
  vm.follow(container)
}

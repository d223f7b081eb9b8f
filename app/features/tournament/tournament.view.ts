import { pageHeader } from '../../core/ui/page-header'
import './tournament.css'
import backIcon from 'lucide-static/icons/arrow-left.svg?raw'
import printIcon from 'lucide-static/icons/printer.svg?raw'
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import type { Translator } from '../../core/i18n/i18n'
import { createFeatureActionsMenu } from '../../core/ui/actions-menu/actions-menu'
import { find, on, redraw } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { lockScope } from '../../core/ui/lock/lock-scope'
import { lockNotice } from '../../core/ui/lock/lock-toggle'
import type { ServiceLocator } from '../../core/ui/services'
import { bindCreation, renderCreation } from './creation/creation.view'
import { type CreationViewModel, createCreationViewModel } from './creation/creation.vm'
import { renderHub } from './hub'
import { readLogos } from './logos'
import { readSetName } from './rules/set-locator'
import { openSettings } from './settings-dialog'
import { createTournamentViewModel } from './tournament.vm'
import type { TournamentScreen, TournamentView } from './view'
import { VIEWS } from './views'

// The frame of the competition's screen: the hub, and the views that open from its tiles.
//
// To add a view, write it in a file of its own as `infos.view.ts` does, and name it in `VIEWS` of `views.ts`. Its tile
// and its address, `#/tournament?view=<id>`, come from there. All views work on one view model:
//
//   vm.state.sessions                       what is stored, by the names of the competition's bundle; kept current
//   vm.updateTournament(change, was, …)     saves columns of the competition's own row
//   vm.saveService.save('session', …)       saves anything else; afterwards …
//   vm.refresh('sessions', 'distance_info') … reads again what that can have changed
//   vm.storedOrWaiting(dialog, save)        lets a dialog close while the network is away
//   vm.announce(save)                       tells how a save goes that no dialog stands for
//   vm.draw()                               shows what has changed
//   vm.may(operation)                       whether the user may do that here: else its control is not drawn
//
// A control that writes the tournament data carries `data-lock-write`, which disables it while that is locked.

const inAddress = (name: string) => new URLSearchParams(location.hash.split('?')[1]).get(name) ?? ''

/** Names the open view in the address, without opening the screen anew. */
function keepInAddress(id: string) {
  const [path, query] = location.hash.split('?')
  const params = new URLSearchParams(query)
  if (id) params.set('view', id)
  else params.delete('view')
  history.replaceState(history.state, '', params.size ? `${path}?${params}` : path)
}

async function createScreen(locator: ServiceLocator): Promise<TournamentScreen | null> {
  const vm = await createTournamentViewModel(locator)
  if (!vm) return null
  const views = VIEWS.flatMap((createView) => createView(vm) ?? [])
  return { ...vm, views, open: views.find(({ id }) => id === inAddress('view')) }
}

type ViewModel = TournamentScreen | CreationViewModel
const isCreation = (vm: ViewModel): vm is CreationViewModel => 'creating' in vm

/** Without a competition, the screen creates one. Who may create none sees the one that is selected. */
export async function createViewModel(locator: ServiceLocator): Promise<ViewModel | null> {
  const creation = inAddress('mode') === 'create' ? await createCreationViewModel(locator) : null
  return creation ?? (await createScreen(locator)) ?? createCreationViewModel(locator)
}

const renderView = ({ id, title, actions, render }: TournamentView, { t }: Translator): Html => html`
  <div class="tournament-view" id="tournament-${id}" data-role="view">
    ${pageHeader({
      title,
      actions: html`
        <button class="mw-btn mw-btn--secondary tournament-back" type="button" data-role="to-hub">${icon(backIcon)}<span>${t('tournament.backToHub', 'Back to the tournament')}</span></button>
        ${actions?.()}`,
    })}
    ${render()}
  </div>`

export function render(vm: ViewModel): Html {
  if (isCreation(vm)) return renderCreation(vm)
  const { lock } = vm
  return html`
    <div class="mw-page tournament" ${lockScope(lock.tournamentId, lock.phase)}>
      ${vm.may(tournamentOperations.setLock) && lockNotice(lock)}
      ${vm.open ? renderView(vm.open, vm.i18n) : renderHub(vm)}
    </div>`
}

function bindScreen(container: HTMLElement, vm: TournamentScreen) {
  const draw = () => redraw(container, render(vm))
  const bindView = () => vm.open?.bind?.(find(container, 'view'))

  function open(view?: TournamentView) {
    const left = vm.open
    vm.open = view
    keepInAddress(view?.id ?? '')
    draw()
    bindView()
    window.scrollTo(0, 0)
    const next = view ? find(container, 'title') : container.querySelector<HTMLElement>(`[data-view="${left?.id}"]`)
    next?.focus({ preventScroll: true })
  }

  on<HTMLElement>(container, 'click', '[data-view]', ({ dataset }) =>
    open(vm.views.find(({ id }) => id === dataset.view)),
  )
  on(container, 'click', '[data-role=to-hub]', () => open())
  on(container, 'click', '[data-role=edit-logos]', () => openSettings(vm, 'branding'))
  createFeatureActionsMenu({
    i18n: vm.i18n,
    getItems: () => [
      {
        id: 'export-schedule-pdf',
        label: vm.i18n.t('tournaments.actions.exportSchedulePdf', 'Export tournament schedule PDF'),
        icon: printIcon,
        handler: vm.exportSchedule,
      },
    ],
  })
  vm.onChange(container, draw)
  vm.follow(container)
  bindView()
  readLogos(vm)
  readSetName(vm.state.tournament, vm.i18n.getLocale()).then((setName) => {
    vm.state.setName = setName
    vm.draw()
  })
}

export function bind(container: HTMLElement, vm: ViewModel) {
  if (isCreation(vm)) bindCreation(container, vm)
  else bindScreen(container, vm)
}

/*
 * Puts the field page together from control bar, board and dock, and keeps them in step with the
 * view model. render gives the frame, and bind, which needs that frame in the container, creates
 * the parts and draws them. One draw function serves the first showing, later changes of the data
 * and changed locks.
 */
import { emptyState } from '../../core/ui/empty-state'
import { renderIcon } from '../../core/ui/icons/icons'
import './field.css'
import { phaseNamed } from '../../core/engine/locks/locks'
import { createFeatureActionsMenu } from '../../core/ui/actions-menu/actions-menu'
import { find, redraw, whileShown } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { lockScope } from '../../core/ui/lock/lock-scope'
import { lockNotice } from '../../core/ui/lock/lock-toggle'
import { assignAll, fieldActions } from './actions'
import { createBoard, renderBoard } from './board'
import { createControlBar, lockOf, renderControlBar } from './control-bar'
import { createDock, renderDock } from './dock'
import { openFaceSummary } from './face-summary'
import { createFieldViewModel, type FieldViewModel } from './field.vm'
import { bindGestures } from './gestures'
import { createTargetsPush } from './send-targets'

export const createViewModel = createFieldViewModel

export function render(vm: FieldViewModel): Html {
  return html`
    <div class="mw-page mw-page--full field" ${lockScope(vm.tournamentId, phaseNamed('participant'))}>
      ${renderControlBar(vm)}
      ${lockNotice(lockOf(vm))}
      <div class="mw-fill">${renderBoard(vm)}</div>
      ${renderDock(vm)}
    </div>`
}

export function bind(container: HTMLElement, vm: FieldViewModel) {
  const { t } = vm.i18n
  const root = container.querySelector<HTMLElement>('.field')!
  const bar = createControlBar(root, vm, { openFaces: () => openFaceSummary(vm) })
  const board = createBoard(root, vm)
  const dock = createDock(root, vm, { assignAll: () => assignAll(vm, 'random') })

  function draw() {
    root.classList.toggle('is-open', vm.isOpen())
    root.classList.toggle('is-resizable', vm.canResize())
    root.classList.toggle('is-choosing', vm.state.moves.chosen !== null)
    bar.draw()
    board.draw()
    dock.draw()
    // Fills the placeholder only while the session has no targets; otherwise the redraw leaves it
    // empty.
    redraw(
      find(root, 'no-targets'),
      html`${
        !vm.state.field.targets.length &&
        emptyState({
          icon: renderIcon('field'),
          title: t('field.noTargetConfigured', 'No target configured for this session'),
          action: html`<a class="mw-btn mw-btn--primary" href="#/tournament?view=planning">${t('registrations.planSessions', 'Plan the sessions')}</a>`,
        })
      }`,
    )
  }

  bindGestures(root, vm)
  draw()
  vm.onChange(root, draw)
  // Makes this element the view model's screen. Refused actions are told, and a newly opened
  // session is waited for, only while it is connected.
  vm.follow(root)

  // Push and menu need each other. The arrow function reads menu when it is called, so push can be
  // created first, but start() has to wait until menu exists.
  const push = createTargetsPush(vm, { drawMenu: () => menu.render() })
  const menu = createFeatureActionsMenu({ i18n: vm.i18n, getItems: () => fieldActions(vm, { push: push.item() }) })
  push.start()
  // Locks decide what isOpen and canResize answer, so the page is drawn again, and the menu too,
  // which draw() does not cover.
  whileShown(root, window, 'mw:locks-changed', () => {
    draw()
    menu.render()
  })
}

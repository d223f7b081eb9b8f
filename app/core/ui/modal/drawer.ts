import type { Translator } from '../../i18n/i18n'
import { find, redraw } from '../dom'
import { type Html, html } from '../html'
import { confirmDrop } from './dialogs'
import { renderFrame } from './frame'
import { createModalController, createModalRoot, type ModalOptions } from './modal'

interface DrawerOptions {
  i18n: Translator
  title: string | (() => string)
  content: () => Html
  /** Where whoever opens it by keyboard goes on; the drawer itself without one. */
  initialFocus?: ModalOptions['initialFocus']
  /** Whether something was chosen in it that is not saved: nobody loses that without being asked. */
  hasUnsaved?: () => boolean
  onClose?: () => void
}

const DROPPED = 'dropped'

/** One may open another, and each is called by its own title. */
let drawers = 0

/**
 * Shows what belongs to one thing of a list at the window's side; a phone gives it the whole window. The screen listens
 * on its `element` with `on`, and calls `draw` when the content changes:
 *
 *     const drawer = openDrawer({ i18n, title: archer.name, content: () => archerDetails(state) })
 *     on(drawer.element, 'click', '[data-role=present]', async () => { await vm.toggle(archer); drawer.draw() })
 */
export function openDrawer({
  i18n,
  title,
  content,
  initialFocus = '[role=dialog]',
  hasUnsaved,
  onClose,
}: DrawerOptions) {
  const element = createModalRoot('mw-drawer')
  element.innerHTML = renderFrame(
    { i18n, id: `mw-drawer-title-${++drawers}` },
    html`<div class="mw-modal__body" data-role="content"></div>`,
  ).toString()
  document.body.append(element)
  const controller = createModalController(element, {
    isOfScreen: true,
    initialFocus,
    hasUnsaved,
    onBeforeClose(reason) {
      if (reason === DROPPED || !hasUnsaved?.()) return
      confirmDrop(i18n).then((isDropped) => {
        if (isDropped) controller.close(DROPPED)
      })
      return false
    },
    onClose() {
      element.remove()
      onClose?.()
    },
  })

  function draw() {
    element.querySelector('.mw-modal__title')!.textContent = typeof title === 'string' ? title : title()
    redraw(find(element, 'content'), content())
    controller.refreshFocus()
  }

  draw()
  controller.open()
  return { element, draw, close: () => controller.close() }
}

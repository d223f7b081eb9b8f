/*
 * Shows one shared label beside whichever menu entry is pointed at or focused, as long as isWanted
 * agrees at that moment. The listeners sit on root, so entries may be redrawn freely, but the
 * caller should then call hide.
 */
import { on } from '../dom'

const ENTRIES = '[data-tooltip]'
const GAP = 12

/** Names the entries of the collapsed menu, in one element above everything that could clip it. */
export function createSidebarTooltip(root: HTMLElement, isWanted: () => boolean) {
  const tooltip = document.createElement('div')
  tooltip.className = 'shell-tooltip'
  tooltip.setAttribute('aria-hidden', 'true')

  const hide = () => tooltip.classList.remove('is-visible')

  function show(entry: HTMLElement) {
    if (!isWanted()) return
    const { right, top, height } = entry.getBoundingClientRect()
    tooltip.textContent = entry.dataset.tooltip!
    tooltip.style.left = `${Math.round(right + GAP)}px`
    // The vertical middle of the entry: top 100 and height 40 give 120px.
    tooltip.style.top = `${Math.round(top + height / 2)}px`
    if (!tooltip.isConnected) document.body.append(tooltip)
    tooltip.classList.add('is-visible')
  }

  on<HTMLElement>(root, 'pointerover', ENTRIES, show)
  on<HTMLElement>(root, 'focusin', ENTRIES, show)
  on<HTMLElement, 'pointerout'>(root, 'pointerout', ENTRIES, (entry, event) => {
    // Moving from the icon to the label of one entry also fires pointerout, and that must not hide
    // it.
    if (!entry.contains(event.relatedTarget as Node | null)) hide()
  })
  root.addEventListener('focusout', hide)
  // Scroll events of inner elements do not bubble, so only capturing notices when the menu itself
  // scrolls and the label would be left behind.
  window.addEventListener('scroll', hide, { capture: true, passive: true })
  window.addEventListener('resize', hide)

  return { hide }
}

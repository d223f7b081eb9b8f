import { placeBeside } from '../placement'

/** What the pointer may take from a button to its popover. */
const LEAVING_MILLISECONDS = 200

const FOCUSABLE = 'button, a[href], input, select, textarea, [tabindex]:not([tabindex="-1"])'

interface Shown {
  wrap: HTMLElement
  toggle: HTMLElement
  popover: HTMLElement
  /** Opened by the pointer, with which it leaves. */
  isHovered: boolean
  /** Ends what listens outside of the screen while a popover is open. */
  watch: AbortController
}

/**
 * Lets the buttons of a screen's control bar open their popovers, one at a time. Answers a function that ends this, to be
 * called before the bar is drawn anew.
 */
export function bindScreenControls(root: HTMLElement): () => void {
  let shown: Shown | null = null

  function close() {
    if (!shown) return
    const { wrap, toggle, popover, watch } = shown
    shown = null
    watch.abort()
    if (popover.contains(document.activeElement)) toggle.focus({ preventScroll: true })
    popover.hidden = true
    wrap.append(popover)
    toggle.setAttribute('aria-expanded', 'false')
  }

  function open(toggle: HTMLElement, isHovered = false) {
    close()
    const wrap = toggle.parentElement!
    const popover = wrap.querySelector<HTMLElement>('.msc-popover')!
    const watch = new AbortController()
    shown = { wrap, toggle, popover, isHovered, watch }
    // Out of the bar, which would clip it, but still in the screen, which listens for clicks on what it holds.
    root.append(popover)
    popover.hidden = false
    placeBeside(popover, toggle, 'right')
    toggle.setAttribute('aria-expanded', 'true')
    closeWhenLeft(shown)
    if (!isHovered) popover.querySelector<HTMLElement>(FOCUSABLE)?.focus({ preventScroll: true })
  }

  function closeWhenLeft({ wrap, popover, isHovered, watch: { signal } }: Shown) {
    const isElsewhere = ({ target }: Event) => ![wrap, popover].some((part) => part.contains(target as Node))
    const isChoice = ({ target }: Event) => popover.contains((target as Element).closest('a, button'))

    // Before the page's own handlers: what is chosen in a popover acts once it has closed.
    document.addEventListener('click', (event) => (isElsewhere(event) || isChoice(event)) && close(), {
      capture: true,
      signal,
    })
    document.addEventListener('focusin', (event) => isElsewhere(event) && close(), { signal })
    document.addEventListener('keydown', ({ key }) => key === 'Escape' && close(), { signal })
    window.addEventListener('resize', close, { signal })
    if (!isHovered) return

    let leaving: ReturnType<typeof setTimeout> | undefined
    document.addEventListener(
      'pointerover',
      (event) => {
        if (isElsewhere(event)) {
          leaving ??= setTimeout(() => signal.aborted || close(), LEAVING_MILLISECONDS)
          return
        }
        clearTimeout(leaving)
        leaving = undefined
      },
      { signal },
    )
  }

  // The headers of the tables below stop under the bar.
  const heights = new ResizeObserver(([bar]) =>
    root.style.setProperty('--controls-height', `${bar!.borderBoxSize[0]!.blockSize}px`),
  )
  for (const bar of root.querySelectorAll('.mw-screen-controls')) heights.observe(bar)

  const binding = new AbortController()
  const listening = { capture: true, signal: binding.signal }
  root.addEventListener(
    'click',
    ({ target }) => {
      const toggle = (target as Element).closest<HTMLElement>('.msc-popover-wrap > button')
      if (!toggle) return
      if (toggle === shown?.toggle && !shown.isHovered) close()
      else open(toggle)
    },
    listening,
  )
  root.addEventListener(
    'pointerover',
    ({ target, relatedTarget, pointerType }) => {
      const wrap = (target as Element).closest('.msc-popover-wrap--hover')
      if (pointerType !== 'mouse' || !wrap || wrap.contains(relatedTarget as Node | null) || wrap === shown?.wrap)
        return
      open(wrap.querySelector('button')!, true)
    },
    listening,
  )
  return () => {
    binding.abort()
    heights.disconnect()
    close()
  }
}

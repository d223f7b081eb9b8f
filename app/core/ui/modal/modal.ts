import { isPressedTwice, startReading, UNREAD_MILLISECONDS } from '../second-press'

export interface ModalOptions {
  closeOnEscape?: boolean
  closeOnOverlayClick?: boolean
  /** Closes when the user goes to another screen, as if he had dismissed it. */
  isOfScreen?: boolean
  /** Whether something is typed in it that is not saved: the browser asks before the window closes over that. */
  hasUnsaved?: () => boolean
  initialFocus?: string | HTMLElement | ((modal: HTMLElement) => HTMLElement | null)
  /** Answering false keeps the dialog open. */
  onBeforeClose?: (reason: string) => unknown
  onClose?: (reason: string) => void
  onOpen?: () => void
}

const FOCUSABLE = ['a[href]', ...['button', 'textarea', 'input', 'select'].map((tag) => `${tag}:enabled`), '[tabindex]']

/** The dialogs that keep the page behind them from scrolling, each with the moment when it was opened. */
const open = new Map<HTMLElement, number>()
const topmost = () => [...open.keys()].at(-1)

/** Whether a dialog is open in front of the element. */
export const isCovered = (element: Element) => topmost()?.contains(element) === false

/**
 * A dialog like this one that opened just now: where its code was loaded first, two presses have asked for it. Answers that
 * come together may ask the same about two things.
 */
function twinOf(modal: HTMLElement) {
  if (!isPressedTwice()) return
  const titleOf = (dialog?: HTMLElement) => dialog?.querySelector('.mw-modal__title')?.textContent
  const shown = topmost()
  const isNew = shown?.isConnected && performance.now() - open.get(shown)! < UNREAD_MILLISECONDS
  return isNew && titleOf(modal) && titleOf(modal) === titleOf(shown) ? shown : undefined
}

function holdPage(modal: HTMLElement, held: boolean) {
  const page = document.documentElement
  // Room that the scrollbar leaves, so that the page does not jump.
  if (!open.size) page.style.setProperty('--scrollbar-width', `${window.innerWidth - page.offsetWidth}px`)
  if (held) open.set(modal, performance.now())
  else open.delete(modal)
  for (const element of [page, document.body]) {
    element.classList.toggle('mw-modal-open', open.size > 0)
  }
}

function focusableIn(modal: HTMLElement) {
  return [...modal.querySelectorAll<HTMLElement>(FOCUSABLE.join())].filter(
    (element) =>
      element.tabIndex >= 0 &&
      !element.hidden &&
      element.ariaHidden !== 'true' &&
      (element === document.activeElement || element.getClientRects().length > 0),
  )
}

/** The hidden root of a dialog, still to be filled and put on the page. */
export function createModalRoot(className: string): HTMLElement {
  const modal = document.createElement('div')
  modal.className = `mw-modal ${className}`
  modal.hidden = true
  return modal
}

/**
 * Opens and closes a dialog of the page: `.mw-modal`, holding an overlay marked `data-mw-modal-overlay`, a dialog, and
 * buttons whose `data-mw-modal-close` gives the reason that `onClose` receives.
 */
export function createModalController(modal: HTMLElement, options: ModalOptions = {}) {
  const {
    closeOnEscape = true,
    closeOnOverlayClick = true,
    isOfScreen,
    hasUnsaved,
    initialFocus,
    onBeforeClose,
    onClose,
    onOpen,
  } = options
  const listeners = new AbortController()
  const dialog = () => modal.querySelector<HTMLElement>('[role=dialog], .mw-modal__dialog') ?? modal
  let isOpen = !modal.hidden && modal.ariaHidden !== 'true'
  let opener: HTMLElement | null = null

  const leave = () => isOfScreen && close()
  const holdWindow = (event: Event) => hasUnsaved?.() && event.preventDefault()
  function followWindow(followed: boolean) {
    const follow = followed ? 'addEventListener' : 'removeEventListener'
    window[follow]('hashchange', leave)
    window[follow]('beforeunload', holdWindow)
  }

  function show(shown: boolean) {
    isOpen = shown
    modal.hidden = !shown
    modal.ariaHidden = String(!shown)
    holdPage(modal, shown)
    followWindow(shown)
  }

  function focusInside() {
    const first = typeof initialFocus === 'function' ? initialFocus(modal) : initialFocus
    const wanted = typeof first === 'string' ? modal.querySelector<HTMLElement>(first) : first
    wanted?.focus()
    // A hidden or disabled element refuses the focus without a word.
    if (!wanted || document.activeElement !== wanted) (focusableIn(modal)[0] ?? dialog()).focus()
  }

  function close(reason = 'dismiss') {
    if (!isOpen || onBeforeClose?.(reason) === false) return
    if (modal.contains(document.activeElement)) (document.activeElement as HTMLElement).blur()
    show(false)
    opener?.focus()
    // What is below the dialog may have changed.
    if (document.activeElement === document.body) {
      const below = topmost()?.querySelector<HTMLElement>('[role=dialog]') ?? document.querySelector('main')
      below?.focus({ preventScroll: true })
    }
    opener = null
    onClose?.(reason)
    modal.dispatchEvent(new Event('close'))
  }

  function keepFocusInside(event: KeyboardEvent) {
    const focusable = focusableIn(modal)
    const [first = dialog(), last = dialog()] = [focusable[0], focusable.at(-1)]
    const [edge, next] = event.shiftKey ? [first, last] : [last, first]
    if (focusable.length && modal.contains(document.activeElement) && document.activeElement !== edge) return
    event.preventDefault()
    next.focus()
  }

  function reasonOf(pressed: Element) {
    const trigger = pressed.closest<HTMLElement>('[data-mw-modal-close]')
    if (trigger && modal.contains(trigger)) return trigger.dataset.mwModalClose || 'dismiss'
    return closeOnOverlayClick && pressed.matches('[data-mw-modal-overlay]') ? 'overlay' : undefined
  }
  // What else hears the press may draw another button in the place of this one.
  let reason: string | undefined
  const { signal } = listeners
  modal.addEventListener(
    'click',
    ({ target }) => {
      reason = target instanceof Element ? reasonOf(target) : undefined
    },
    { signal, capture: true },
  )
  modal.addEventListener('click', () => reason && close(reason), { signal })
  // Whoever presses beside a dialog that stays goes on typing where he was.
  modal.addEventListener(
    'mousedown',
    (event) => {
      if ((event.target as Element).matches('[data-mw-modal-overlay]')) event.preventDefault()
    },
    { signal },
  )

  function onKey(event: KeyboardEvent) {
    if (event.key === 'Tab') keepFocusInside(event)
    // Something within may have taken its own step back.
    if (event.key !== 'Escape' || !closeOnEscape || event.defaultPrevented) return
    event.preventDefault()
    close('escape')
  }
  modal.addEventListener('keydown', onKey, listeners)
  document.addEventListener(
    'keydown',
    (event) => {
      // A button that was pressed and is disabled since then leaves the focus nowhere.
      const isLost = event.target === document.body && !event.defaultPrevented
      if (isLost && topmost() === modal) onKey(event)
    },
    listeners,
  )
  if (isOpen) holdPage(modal, true)
  else modal.ariaHidden = 'true'

  return {
    get isOpen() {
      return isOpen
    },

    open() {
      if (isOpen) return
      const twin = twinOf(modal)
      if (twin) return twin.addEventListener('close', () => onClose?.('dismiss'), { once: true })
      opener = document.activeElement as HTMLElement | null
      startReading()
      show(true)
      onOpen?.()
      requestAnimationFrame(focusInside)
    },

    close,

    /** Brings the focus back after the content of an open dialog was drawn anew. */
    refreshFocus() {
      if (isOpen && !modal.contains(document.activeElement)) focusInside()
    },

    destroy() {
      listeners.abort()
      followWindow(false)
      if (isOpen) holdPage(modal, false)
      isOpen = false
    },
  }
}
